import { confirmDlg } from '#kit/dialog';
import { endingOf } from '#media/recording/mime';
import type { Recorded } from '#media/recording/recorder';
import type { RecordedVoice } from '#media/recording/voice';
import { setReply } from '../composer/replybar';
import { isCanceled } from '../sending/deliver';
import { sendMedia } from '../sending/media';
import type { ChatView } from '../view';

/** Sends a recording. One that was refused can be sent again: nobody says the same thing twice. */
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
    if (isCanceled(error)) return;
    const what = type === 'voice' ? 'Голосовое сообщение' : 'Видеосообщение';
    if (!(await confirmDlg(`${what} не отправлено`, 'Запись ещё здесь. Отправить её снова?', 'Отправить'))) return;
    if (reply && !view.writing.reply && !view.signal.aborted) setReply(view, reply, quote);
    await sendRecording(view, type, recorded);
  }
}
