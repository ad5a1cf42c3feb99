import { ignore } from '#core/async';
import { toast } from '#kit/toast';
import { stopAll } from '../media/devices';
import type { GroupCall } from './call';

export const canShare = (): boolean => !!navigator.mediaDevices && 'getDisplayMedia' in navigator.mediaDevices;

const PICTURE = { frameRate: { ideal: 30, max: 60 }, width: { ideal: 1920 }, height: { ideal: 1080 } };
/** The sound of a program is no voice, and stays as it is. */
const SOUND = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };
/** Of a shared screen, in bits a second. */
const MOST_BITS = 2_500_000;

/** Lets the user choose what to show. Nothing when they choose nothing. */
async function pickScreen(): Promise<MediaStream | null> {
  const { mediaDevices } = navigator;
  const all = { video: PICTURE, audio: SOUND, systemAudio: 'include' };
  try {
    return await mediaDevices.getDisplayMedia(all);
  } catch (error) {
    // Whoever has said no isn't asked a second time.
    if ((error as Error).name === 'NotAllowedError') return null;
    return mediaDevices.getDisplayMedia({ video: true }).catch(() => null);
  }
}

let picking = false;

/** Shows the others the user's screen in place of the camera, or no longer. */
export async function toggleScreen(call: GroupCall): Promise<void> {
  const { devices, chatId, transport } = call;
  if (devices.sharing) return devices.share(null);
  const may = () => call.canStream && !call.noSpeak;
  if (picking || !may()) return;
  picking = true;
  const screen = await pickScreen();
  picking = false;
  const [picture] = screen?.getVideoTracks() ?? [];
  if (!screen || !picture) return void (transport?.served && !call.signal.aborted && toast('Демонстрация экрана недоступна'));
  // Smooth before sharp.
  picture.contentHint = 'motion';
  // It may have been forbidden while they chose.
  if (!may()) return stopAll(screen.getTracks());
  devices.share(screen);
  if (!devices.sharing) return;
  if (chatId > 0 && !transport?.served) toast('Вы показываете экран');
  else toast(`Вы в эфире — участники канала видят ваш экран${devices.sound ? ' и слышат звук' : ''}`);
}

/** Keeps a shared screen from taking the whole line. Under load it gets smaller before it stutters. */
export async function limit(sender: RTCRtpSender | undefined): Promise<void> {
  const wanted = sender?.getParameters();
  if (!wanted?.encodings?.length) return;
  wanted.encodings[0].maxBitrate = MOST_BITS;
  wanted.degradationPreference = 'maintain-framerate';
  await sender?.setParameters(wanted).catch(ignore);
}
