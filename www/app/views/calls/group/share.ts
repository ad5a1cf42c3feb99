import { ignore } from '#core/async';
import { toast } from '#kit/toast';
import { stopAll } from '../media/devices';
import type { GroupCall } from './call';

export const canShare = (): boolean => !!navigator.mediaDevices && 'getDisplayMedia' in navigator.mediaDevices;

const PICTURE = { frameRate: { ideal: 30, max: 60 }, width: { ideal: 1920 }, height: { ideal: 1080 } };
/** These filters are for voices, and would spoil music and films. */
const SOUND = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };
/** Bits per second of a shared screen. */
const MOST_BITS = 2_500_000;

/** Lets the user choose a screen or window; null when they choose none. */
async function pickScreen(): Promise<MediaStream | null> {
  const { mediaDevices } = navigator;
  const all = { video: PICTURE, audio: SOUND, systemAudio: 'include' };
  try {
    return await mediaDevices.getDisplayMedia(all);
  } catch (error) {
    // The user has refused: a second attempt would open the same dialog again.
    if ((error as Error).name === 'NotAllowedError') return null;
    return mediaDevices.getDisplayMedia({ video: true }).catch(() => null);
  }
}

let picking = false;

/** Starts or stops screen sharing. The shared screen replaces the camera's picture. */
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
  // Movement matters more than sharpness.
  picture.contentHint = 'motion';
  // A moderator may have forbidden it while the user was choosing.
  if (!may()) return stopAll(screen.getTracks());
  devices.share(screen);
  if (!devices.sharing) return;
  if (chatId > 0 && !transport?.served) toast('Вы показываете экран');
  else toast(`Вы в эфире — участники канала видят ваш экран${devices.sound ? ' и слышат звук' : ''}`);
}

/** Limits the bandwidth of a shared screen. On a slow line, the picture gets smaller before it stutters. */
export async function limit(sender: RTCRtpSender | undefined): Promise<void> {
  const wanted = sender?.getParameters();
  if (!wanted?.encodings?.length) return;
  wanted.encodings[0].maxBitrate = MOST_BITS;
  wanted.degradationPreference = 'maintain-framerate';
  await sender?.setParameters(wanted).catch(ignore);
}
