import { own } from '#common/own';
import type { CallRights, MediaState, SwitchedOff } from '#common/records/calls';
import type { ActiveCall, CallMode, Chat, ServerFrames, User, WatchState } from '#common/types';
import { bus } from '#core/bus';
import { type RunningGroupCall, running, setRunning } from '#core/calls';
import type { Events } from '#core/events';
import { socket } from '#core/net/socket';
import { toast } from '#kit/toast';
import type { Slot } from '../media/connection';
import { Devices, switched } from '../media/devices';
import { phone } from '../phone';
import { type Sound, sfx } from '../voice/sounds';
import type { CallWindow } from '../window';
import { applyHotkeys } from './keys';
import { Players } from './players';
import { applyPtt } from './talk';

/** Another participant. */
export interface Peer extends MediaState {
  user: User;
  /** Watches a stream without sending anything. */
  viewer: boolean;
  connecting: boolean;
  speaking: boolean;
  /** A priority speaker: the others are quieter while this one speaks. */
  prio: boolean;
  /** The tracks that arrive from this participant. */
  tracks: Map<Slot, MediaStreamTrack>;
  /** Plays the participant's video in an element. */
  show(video: HTMLVideoElement): void;
}

/** The way to the others: `Mesh`, with a connection to each, or `Hub`, with one to a media server. */
export interface Transport {
  /** True with a media server. */
  readonly served?: boolean;
  send(slot: Slot, track: MediaStreamTrack | null): unknown;
  setMic?(on: boolean): void;
}

/** The chat of a call, or a server's channel, whose id is negative. */
export type CallPlace = Pick<Chat, 'id' | 'title' | 'can_stream' | 'can_video' | 'can_vad' | 'voice_sounds' | 'role' | 'active_call'>;

/** Frames that belong to one call, by their `chat_id`. */
type CallFrames = { [T in keyof ServerFrames as ServerFrames[T] extends { chat_id: number } ? T : never]: ServerFrames[T] };

const CAMERA = { width: 640, height: 480 };
const HOST_CAMERA = { width: 1280, height: 720 };

/**
 * A group call with everything that its parts share. After changing a field, call `changed`: it sets the microphone,
 * informs the others and redraws.
 */
export class GroupCall implements RunningGroupCall {
  readonly chatId: number;
  readonly title: string;
  readonly peers = new Map<number, Peer>();
  /**
   * What each participant may send, according to the service. Tracks that it doesn't list aren't played: a modified
   * client could send them without the right to.
   */
  readonly sent = new Map<number, Partial<MediaState>>();
  readonly devices: Devices;
  readonly players: Players;
  private readonly life = new AbortController();
  /** Fires when the call ends. Everything that the call starts takes this signal. */
  readonly signal = this.life.signal;
  private readonly draws = new Set<() => void>();
  transport: Transport | null = null;
  /** Set by `openScreen`. */
  window?: CallWindow;
  /** When the user joined, in ms; 0 before. */
  since = 0;
  /** The host of a stream. */
  hostId?: number;
  /** The call as people outside see it in the chat. */
  state: ActiveCall | null;
  /** The video that all participants watch together. */
  watch: WatchState | null = null;
  /** Set by the service's first answer. */
  joined = false;

  /** The user or a moderator has switched the microphone off. `muted` also covers all other reasons. */
  silent = false;
  deaf = false;
  /** The user is in another call, and this one is on hold. */
  away = false;
  ptt = false;
  /** The push-to-talk key or button is held. Without push-to-talk, `silent` decides. */
  talking = false;
  /** The phone's loudspeaker is on, not its earpiece. */
  speaker = true;
  selfSpeaking = false;
  /** The user is recording the call. */
  recording = false;
  /** The user's rights, from the service's last answer. */
  rights: CallRights;
  /** The last state sent in `gcall:media`. */
  private sentMedia = '';

  constructor(
    readonly place: CallPlace,
    public mode: CallMode,
    /** The user only watches. */
    public viewer = false,
  ) {
    this.chatId = place.id;
    this.title = place.title;
    const { can_video, can_stream, can_vad } = place;
    this.rights = { can_video, can_stream, can_vad };
    this.state = place.active_call ?? null;
    const send = (slot: Slot, track: MediaStreamTrack | null) => this.transport?.send(slot, track);
    const size = mode === 'stream' ? HOST_CAMERA : CAMERA;
    this.devices = new Devices({ signal: this.signal, send, changed: () => this.changed() }, size);
    this.players = new Players(this);
    setRunning('group', this);
  }

  /** Whether the others can't hear the user, for whatever reason. */
  get muted(): boolean {
    return this.away || this.deaf || this.noSpeak || this.devices.micGone || (this.ptt ? !this.talking : this.silent);
  }
  /** What the user has switched off. It stays off when they go on in another window or another call. */
  get off(): SwitchedOff {
    return { mic: this.silent || this.ptt || this.noSpeak, sound: this.deaf, camera: !this.devices.cameraOn };
  }
  /** Takes over what the user had switched off elsewhere. */
  keepOff({ mic, sound, camera }: SwitchedOff): void {
    this.silent ||= mic;
    this.deaf ||= sound;
    // For other modes, the user has just decided about the camera by joining.
    if (camera && this.mode === 'stream') this.devices.closeCamera();
  }
  get noSpeak(): boolean {
    return this.rights.can_speak === false;
  }
  get canVideo(): boolean {
    return this.rights.can_video !== false;
  }
  get canStream(): boolean {
    return this.rights.can_stream !== false;
  }
  get sharing(): boolean {
    return this.devices.sharing;
  }
  get isHost(): boolean {
    return this.mode === 'stream' && !this.viewer;
  }

  restore(): void {
    this.window?.restore();
  }
  minimize(): void {
    this.window?.minimize();
  }

  hold(): void {
    this.turn(true);
  }
  goOn(): void {
    this.turn(false);
  }
  private turn(away: boolean): void {
    if (away === this.away || this.signal.aborted) return;
    Object.assign(this, { away, talking: false });
    this.devices.hold(away).catch(() => this.signal.aborted || toast('Нет доступа к камере'));
    this.changed();
  }

  async switchMic(): Promise<boolean> {
    return !this.viewer && switched(this.devices, this.signal);
  }

  applySinks(): void {
    this.players.apply();
  }

  applyKeys(): void {
    if (this.signal.aborted) return;
    applyPtt(this);
    applyHotkeys(this);
  }

  /** Plays a sound of the call, unless the chat or the user has switched these off. */
  sound(name: Sound): void {
    if (this.place.voice_sounds !== false) sfx(name);
  }

  /** Whether a track of a participant may be played. */
  takes(userId: number, slot: Slot): boolean {
    const { muted, screen, video } = this.sent.get(userId) ?? {};
    return slot === 'mic' ? !muted : (slot === 'sound' ? screen : video) !== false;
  }

  /** Subscribes to frames of this call, until it ends. */
  hear<T extends keyof CallFrames>(t: T, run: (d: CallFrames[T]) => void): void {
    const handler = (d: CallFrames[T]) => (d as { chat_id: number }).chat_id === this.chatId && run(d);
    bus.on(`ws:${t}` as keyof Events, handler as (payload: unknown) => void, { signal: this.signal });
  }

  /** Runs `draw` now and after every change. */
  onChange(draw: () => void): void {
    this.draws.add(draw);
    draw();
  }

  /** Applies the fields to devices, players and screen. Call this after every change. */
  changed(): void {
    if (this.signal.aborted) return;
    this.devices.setMic(!this.muted);
    this.devices.setMayFilm(this.canVideo);
    this.transport?.setMic?.(!this.muted);
    this.players.apply();
    if (this.muted) this.speak(false);
    this.tellMedia();
    this.redraw();
    bus.emit('gcall:changed');
  }

  /** For changes of other participants, which don't touch the user's own devices. */
  redraw(): void {
    for (const draw of this.draws) draw();
  }

  /** Sends the user's state to the others if it has changed, or always with `anew`. */
  tellMedia(anew = false): void {
    if (!this.since || this.viewer) return;
    const screen = this.sharing && !this.away;
    const { devices, muted, deaf, away, recording, off } = this;
    const media = { video: devices.cameraOn || screen, screen, muted, deaf: deaf || away, recording, off };
    const text = JSON.stringify(media);
    if (text === this.sentMedia && !anew) return;
    this.sentMedia = text;
    socket.send('gcall:media', { chat_id: this.chatId, ...media });
  }

  /**
   * Joins the call, also again after a lost connection. `again` keeps the service from starting a new call, and calling
   * everybody, if this one has ended meanwhile.
   */
  join(): void {
    const { chatId: chat_id, devices, mode, transport, joined, place } = this;
    const again = (joined || !!place.active_call) && { again: true, back: joined };
    socket.send('gcall:join', { chat_id, video: devices.cameraOn, mode, lk: !!transport?.served, ...again });
  }

  speak(on: boolean): void {
    const speaking = on && !this.muted;
    if (speaking === this.selfSpeaking) return;
    this.selfSpeaking = speaking;
    socket.send('gcall:speak', { chat_id: this.chatId, on: speaking });
    bus.emit('gcall:selfspeak', { chat_id: this.chatId, on: speaking });
    this.redraw();
  }

  /** The actions of the controls, by name. Each part of the call adds its own. */
  readonly actions: Record<string, () => unknown> = { leave: () => this.end() };

  async action(name: string): Promise<void> {
    await own(this.actions, name)?.();
    this.changed();
  }

  /** Leaves the call. `notify`: the service has to be informed. `why`: a toast for the user. */
  end(notify = true, why = ''): void {
    if (this.signal.aborted) return;
    if (why) toast(why, 4000);
    if (notify) {
      this.sound('disconnect');
      socket.send('gcall:leave', { chat_id: this.chatId });
    }
    this.life.abort();
    phone.end(this);
    if (running.group === this) setRunning('group', null);
  }
}
