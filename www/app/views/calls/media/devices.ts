import { ignore } from '#core/async';
import { toast } from '#kit/toast';
import { audioConstraints } from '../voice/prefs';
import type { Slot } from './connection';

export const stopAll = (tracks: Iterable<MediaStreamTrack | null>): void => {
  for (const track of tracks) track?.stop();
};

/** Browsers pass over a microphone that is only preferred: it is demanded first. One that is gone gives way to another. */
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

/** Opens devices. Those that come when their owner is gone are closed again, and it fails. */
export async function openDevices(devices: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStream> {
  const stream = await ask(devices);
  if (!signal.aborted) return stream;
  stopAll(stream.getTracks());
  throw signal.reason;
}

interface Owner {
  /** Fires when the call ends, and closes everything. */
  signal: AbortSignal;
  /** Hands what is sent to the others, or nothing in its place. */
  send(slot: Slot, track: MediaStreamTrack | null): unknown;
  /** What is open has changed: the screen draws it. */
  changed(): void;
}

interface Size {
  width: number;
  height: number;
}

/**
 * The user's own microphone, camera and screen in a call. Whatever is opened, however late, is as the screen says:
 * `micOn` and `setMayFilm` count for tracks that are still to come.
 */
export class Devices {
  /** What the user's own tile shows: the picture that the others get. */
  readonly preview = new MediaStream();
  facing: 'user' | 'environment' = 'user';
  /** The only microphone was pulled out, or taken away. */
  micGone = false;
  private tracks: Record<'mic' | 'camera' | 'screen' | 'sound', MediaStreamTrack | null> = {
    mic: null,
    camera: null,
    screen: null,
    sound: null,
  };
  private on = true;
  private filming = true;
  /** The user is elsewhere: what goes out of a shared screen stands still, and the camera is closed until they are back. */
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
    // It may be plugged in again.
    const find = () => this.micGone && void this.switchMic().catch(ignore);
    navigator.mediaDevices?.addEventListener('devicechange', find, { signal });
  }

  get mic(): MediaStreamTrack | null {
    return this.tracks.mic;
  }
  get micOn(): boolean {
    return this.on && !this.held && !this.micGone;
  }
  /** Also while a shared screen goes out in its place. */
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
  /** What goes out as the picture. */
  get picture(): MediaStreamTrack | null {
    return this.tracks.screen ?? this.tracks.camera;
  }

  /** What goes out, for a connection that comes later. The microphone is first. */
  sent = (): [Slot, MediaStreamTrack | null][] => [
    ['mic', this.mic],
    ['picture', this.picture],
    ['sound', this.sound],
  ];

  /** One after another: a second tap finds what the first has opened. */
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
    // Taken away by the system, or stopped from its own bar.
    track?.addEventListener('ended', () => {
      if (this.tracks[name] !== track) return;
      if (name === 'screen') this.share(null);
      // A headset was pulled out: another microphone takes over.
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
    // Forbidden while the user was being asked, or they have gone elsewhere.
    if (this.filming && !this.held) this.put('camera', track);
    else track?.stop();
    if (this.held) this.filmsAgain = !!track;
  }

  /** Opens the microphone, and with it the camera where one is wanted and can be had. Fails without a microphone. */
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

  /** The one switch of the microphone. It also counts for one that is still to be opened. */
  setMic(on: boolean): void {
    this.on = on;
    if (this.mic) this.mic.enabled = on && !this.held;
  }

  /** Has nothing go out for a while. Afterwards all is as it was; fails where the camera can't be had any more. */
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

  /** Opens the microphone anew, as the settings now have it. */
  switchMic(): Promise<void> {
    return this.step(async () => {
      const stream = await openDevices({ audio: audioConstraints() }, this.owner.signal);
      this.put('mic', stream.getAudioTracks()[0]);
    });
  }

  /** Fails when there is no camera to be had. One that is off is closed, and its light goes out. */
  setCamera(on: boolean): Promise<void> {
    return this.step(async () => {
      if (on === this.cameraOn) return;
      if (on) this.film(await openDevices({ video: this.camera() }, this.owner.signal));
      else this.put('camera', null);
    });
  }

  /** Goes from the front camera to the one at the back, or back again. */
  flip(): Promise<void> {
    return this.step(async () => {
      if (!this.cameraOn) return;
      this.facing = this.facing === 'user' ? 'environment' : 'user';
      const before = this.tracks.camera;
      const open = (exact: boolean) => openDevices({ video: this.camera(exact) }, this.owner.signal);
      try {
        const stream = await open(true).catch(({ name }: Error) => {
          // Many phones open the one only when the other is closed.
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

  /** Whether the camera may be used here. One that is on goes off, also behind a shared screen. */
  setMayFilm(may: boolean): void {
    this.filming = may;
    if (!may) this.closeCamera();
  }

  closeCamera(): void {
    if (this.cameraOn) this.put('camera', null);
  }

  /** The user only watches from now on. */
  close(): void {
    for (const name of ['sound', 'screen', 'camera', 'mic'] as const) this.put(name, null);
  }

  /** Shows a screen in place of the camera, or the camera again. */
  share(screen: MediaStream | null): void {
    if (screen && this.owner.signal.aborted) return stopAll(screen.getTracks());
    // Who has switched the picture off meanwhile doesn't come into it with the end of the screen.
    if (!screen && this.tracks.screen?.enabled === false) this.put('camera', null);
    this.put('sound', screen?.getAudioTracks()[0] ?? null);
    this.put('screen', screen?.getVideoTracks()[0] ?? null);
  }
}

/** Opens the microphone of a call anew, as the settings now have it. Answers whether there is one, and tells where it isn't. */
export async function switched(devices: Devices, call: AbortSignal): Promise<boolean> {
  try {
    await devices.switchMic();
    return true;
  } catch {
    if (!call.aborted) toast('Не удалось переключить микрофон');
    return false;
  }
}
