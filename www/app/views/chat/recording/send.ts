import type { ApiError } from '#core/api';
import { endingOf } from '#media/recording/mime';
import type { Recorded } from '#media/recording/recorder';
import type { RecordedVoice } from '#media/recording/voice';
import { setReply } from '../composer/replybar';
import { isCanceled } from '../sending/deliver';
import { sendMedia } from '../sending/media';
import { askAgain } from '../sending/refused';
import type { ChatView } from '../view';

/** Sends a recording. If the service refuses it, the user can send it again. */
export async function sendRecording(view: ChatView, type: 'voice' | 'videonote', recorded: Recorded | RecordedVoice): Promise<void> {
  const { blob, duration } = recorded;
  const { reply, quote } = view.writing;
  const name = `${type === 'voice' ? 'voice' : 'video'}.${endingOf(blob)}`;
  const waveform = 'waveform' in recorded ? { waveform: recorded.waveform } : {};
  try {
    const sent = sendMedia(view, type, blob, name, { duration: Math.round(duration), mime: blob.type, ...waveform });
    if (!view.signal.aborted) view.place.toEnd();
    await sent;
  } catch (error) {
    // Recordings of secret chats aren't stored on the device, so this function keeps the file until the user decides.
    if (isCanceled(error) || !(await askAgain(type, (error as ApiError).message))) return;
    if (reply && !view.writing.reply && !view.signal.aborted) setReply(view, reply, quote);
    await sendRecording(view, type, recorded);
  }
}
