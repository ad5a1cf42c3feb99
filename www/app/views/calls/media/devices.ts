import { ignore } from '#core/async';
import { toast } from '#kit/toast';
import { audioConstraints } from '../voice/prefs';
import type { Slot } from './connection';

export const stopAll = (tracks: Iterable<MediaStreamTrack | null>): void => {
  for (const track of tracks) track?.stop();
};

/**
 * With `ideal`, browsers often ignore the chosen microphone, so the first attempt uses `exact`. If the microphone is
 * gone, the second takes any other.
 */
async function ask(devices: MediaStreamConstraints): Promise<MediaStream> {
  const { mediaDevices } = navigator;
  const { audio } = devices;
  const { ideal: exact } = ((typeof audio === 'object' && audio.deviceId) || {}) as ConstrainDOMStringParameters;
  try {
    if (exact) return await mediaDevices.getUserMedia({ ...devices, audio: { ...(audio as MediaTrackConstraints), deviceId: { exact } } });
  } catch (error) {
    if ((error as Error).name !== 'OverconstrainedError') throw error;
  }
  return mediaDevices.getUserMedia(devices);
}

/** Opens devices. If the signal has fired by then, they are closed again and the promise is rejected. */
export async function openDevices(devices: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  const stream = await ask(devices);
  if (!signal.aborted) return stream;
  stopAll(stream.getTracks());
  throw signal.reason;
}

interface Owner {
  /** Closes all devices when it fires. */
  signal: AbortSignal;
  /** Sends a track to the others; null stops that slot. */
  send(slot: Slot, track: MediaStreamTrack | null): unknown;
  /** Called when a device was opened or closed. */
  changed(): void;
}

interface Size {
  width: number;
  height: number;
}

/** The user's microphone, camera and screen in a call. `setMic` and `setMayFilm` also count for devices that are still being opened. */
export class Devices {
  /** The picture that the others get, for the user's own tile. */
  readonly preview = new MediaStream();
  facing: 'user' | 'environment' = 'user';
  /** There is no microphone any more: it was unplugged, or the permission was withdrawn. */
  micGone = false;
  private tracks: Record<'mic' | 'camera' | 'screen' | 'sound', MediaStreamTrack | null> = {
    mic: null,
    camera: null,
    screen: null,
    sound: null,
  };
  private on = true;
  private filming = true;
  /** The call is on hold: nothing is sent, and the camera is closed until the user comes back. */
  private held = false;
  private stopped: MediaStreamTrack[] = [];
  private filmsAgain = false;
  private steps: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly owner: Owner,
    private readonly size: Size,
  ) {
    const { signal } = owner;
    signal.addEventListener('abort', () => stopAll(Object.values(this.tracks)));
    // A microphone may have been plugged in.
    const find = () => this.micGone && void this.switchMic().catch(ignore);
    navigator.mediaDevices?.addEventListener('devicechange', find, { signal });
  }

  get mic(): MediaStreamTrack | null {
    return this.tracks.mic;
  }
  get micOn(): boolean {
    return this.on && !this.held && !this.micGone;
  }
  /** True also while a shared screen replaces the camera's picture. */
  get cameraOn(): boolean {
    return !!this.tracks.camera;
  }
  get sharing(): boolean {
    return !!this.tracks.screen;
  }
  /** The sound of the shared screen. */
  get sound(): MediaStreamTrack | null {
    return this.tracks.sound;
  }
  /** The picture that is being sent. */
  get picture(): MediaStreamTrack | null {
    return this.tracks.screen ?? this.tracks.camera;
  }

  /** All slots for a new connection. The microphone must be first. */
  sent = (): [Slot, MediaStreamTrack | null][] => [
    ['mic', this.mic],
    ['picture', this.picture],
    ['sound', this.sound],
  ];

  /** Runs steps one after another, so that a second tap sees what the first has opened. */
  private step<T>(work: () => Promise<T>): Promise<T> {
    const done = this.steps.then(() => {
      this.owner.signal.throwIfAborted();
      return work();
    });
    this.steps = done.catch(ignore);
    return done;
  }

  private put(name: keyof Devices['tracks'], track: MediaStreamTrack | null): void {
    const before = this.tracks[name];
    const picture = this.picture;
    this.tracks[name] = track;
    if (name === 'mic') this.micGone = false;
    if (name === 'mic' && track) track.enabled = this.on && !this.held;
    // The system has taken the device away, or the user has stopped sharing with the browser's button.
    track?.addEventListener('ended', () => {
      if (this.tracks[name] !== track) return;
      if (name === 'screen') this.share(null);
      // A headset was unplugged: another microphone replaces it.
      else if (name === 'mic') this.switchMic().catch(() => this.loseMic());
      else this.put(name, null);
    });
    if (name === 'mic' || name === 'sound') void this.owner.send(name, track);
    else if (this.picture !== picture) {
      for (const old of this.preview.getTracks()) this.preview.removeTrack(old);
      if (this.picture) this.preview.addTrack(this.picture);
      void this.owner.send('picture', this.picture);
    }
    if (before !== track) before?.stop();
    this.owner.changed();
  }

  private loseMic(): void {
    if (this.owner.signal.aborted) return;
    this.micGone = true;
    toast('Микрофон отключился');
    this.owner.changed();
  }

  private camera = (exact = false): MediaTrackConstraints => ({
    facingMode: exact ? { exact: this.facing } : this.facing,
    width: { ideal: this.size.width },
    height: { ideal: this.size.height },
  });

  private film(stream: MediaStream): void {
    const [track = null] = stream.getVideoTracks();
    // The camera may have been forbidden, or the call put on hold, while the permission prompt was open.
    if (this.filming && !this.held) this.put('camera', track);
    else track?.stop();
    if (this.held) this.filmsAgain = !!track;
  }

  /** Opens the microphone, and the camera if there is one. Rejects without a microphone. */
  open(withCamera: boolean): Promise<void> {
    return this.step(async () => {
      const { signal } = this.owner;
      const audio = audioConstraints();
      const ways: MediaStreamConstraints[] = [...(withCamera ? [{ audio, video: this.camera() }] : []), { audio }, { audio: true }];
      for (const way of ways) {
        const stream = await openDevices(way, signal).catch((error) => {
          if (signal.aborted || way === ways.at(-1)) throw error;
        });
        if (!stream) continue;
        this.put('mic', stream.getAudioTracks()[0]);
        this.film(stream);
        return;
      }
    });
  }

  /** Switches the microphone on or off, also one that is still being opened. */
  setMic(on: boolean): void {
    this.on = on;
    if (this.mic) this.mic.enabled = on && !this.held;
  }

  /** Pauses everything that is sent, and restores it afterwards. Rejects if the camera can't be opened again. */
  hold(held: boolean): Promise<void> {
    this.held = held;
    this.setMic(this.on);
    const { camera, screen, sound } = this.tracks;
    if (held) this.stopped = [camera, screen, sound].filter((track) => !!track?.enabled) as MediaStreamTrack[];
    for (const track of this.stopped) track.enabled = !held;
    return this.step(async () => {
      if (held !== this.held) return;
      if (held && this.cameraOn) {
        this.filmsAgain = true;
        this.put('camera', null);
      } else if (!held && this.filmsAgain) {
        this.filmsAgain = false;
        this.film(await openDevices({ video: this.camera() }, this.owner.signal));
      }
    });
  }

  /** Opens the microphone again with the current settings. */
  switchMic(): Promise<void> {
    return this.step(async () => {
      const stream = await openDevices({ audio: audioConstraints() }, this.owner.signal);
      this.put('mic', stream.getAudioTracks()[0]);
    });
  }

  /** Switches the camera. When it is off, the device is closed, so that its light goes out. Rejects if there is none. */
  setCamera(on: boolean): Promise<void> {
    return this.step(async () => {
      if (on === this.cameraOn) return;
      if (on) this.film(await openDevices({ video: this.camera() }, this.owner.signal));
      else this.put('camera', null);
    });
  }

  /** Switches between front and back camera. */
  flip(): Promise<void> {
    return this.step(async () => {
      if (!this.cameraOn) return;
      this.facing = this.facing === 'user' ? 'environment' : 'user';
      const before = this.tracks.camera;
      const open = (exact: boolean) => openDevices({ video: this.camera(exact) }, this.owner.signal);
      try {
        const stream = await open(true).catch(({ name }: Error) => {
          // Many phones can't open one camera while the other is open.
          if (name === 'NotReadableError') before?.stop();
          return open(name !== 'OverconstrainedError');
        });
        this.film(stream);
      } catch (error) {
        if (before?.readyState === 'ended') this.put('camera', null);
        throw error;
      }
    });
  }

  /** Allows or forbids the camera. Forbidding it also closes an open one. */
  setMayFilm(may: boolean): void {
    this.filming = may;
    if (!may) this.closeCamera();
  }

  closeCamera(): void {
    if (this.cameraOn) this.put('camera', null);
  }

  /** Closes everything, for a user who only watches. */
  close(): void {
    for (const name of ['sound', 'screen', 'camera', 'mic'] as const) this.put(name, null);
  }

  /** Sends a screen in place of the camera, or with null the camera again. */
  share(screen: MediaStream | null): void {
    if (screen && this.owner.signal.aborted) return stopAll(screen.getTracks());
    // The user has paused the picture during screen sharing: the camera must not show them when sharing ends.
    if (!screen && this.tracks.screen?.enabled === false) this.put('camera', null);
    this.put('sound', screen?.getAudioTracks()[0] ?? null);
    this.put('screen', screen?.getVideoTracks()[0] ?? null);
  }
}

/** Opens a call's microphone with the current settings. Returns whether that worked, and shows a toast if not. */
export async function switched(devices: Devices, call: AbortSignal): Promise<boolean> {
  try {
    await devices.switchMic();
    return true;
  } catch {
    if (!call.aborted) toast('Не удалось переключить микрофон');
    return false;
  }
}
