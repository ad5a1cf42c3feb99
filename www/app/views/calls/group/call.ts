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

/** Somebody else in the call. */
export interface Peer extends MediaState {
  user: User;
  /** They only watch. */
  viewer: boolean;
  connecting: boolean;
  speaking: boolean;
  /** The others are lowered while they talk. */
  prio: boolean;
  /** What comes in from them. */
  tracks: Map<Slot, MediaStreamTrack>;
  /** Shows their picture in an element. */
  show(video: HTMLVideoElement): void;
}

/** The way to the others: a connection to each, or one to a media server. */
export interface Transport {
  /** Over a media server. */
  readonly served?: boolean;
  send(slot: Slot, track: MediaStreamTrack | null): unknown;
  setMic?(on: boolean): void;
}

/** What is known of the place where people talk. A channel of a server has an id below 0. */
export type CallPlace = Pick<Chat, 'id' | 'title' | 'can_stream' | 'can_video' | 'can_vad' | 'voice_sounds' | 'role' | 'active_call'>;

/** The frames that are about one call. */
type CallFrames = { [T in keyof ServerFrames as ServerFrames[T] extends { chat_id: number } ? T : never]: ServerFrames[T] };

const CAMERA = { width: 640, height: 480 };
const HOST_CAMERA = { width: 1280, height: 720 };

/**
 * A call of many, as all its parts share it: what goes on, and what the user has decided. Whoever changes a field calls
 * `changed`, which sets the microphone, tells the others and has every part draw itself.
 */
export class GroupCall implements RunningGroupCall {
  readonly chatId: number;
  readonly title: string;
  readonly peers = new Map<number, Peer>();
  /** What others send, as the service tells it. Nothing else is shown of what arrives from them: they may not be allowed to send it. */
  readonly sent = new Map<number, Partial<MediaState>>();
  readonly devices: Devices;
  readonly players: Players;
  private readonly life = new AbortController();
  /** Fires when the call ends: everything that belongs to it takes it. */
  readonly signal = this.life.signal;
  private readonly draws = new Set<() => void>();
  transport: Transport | null = null;
  /** The screen makes it. */
  window?: CallWindow;
  /** When it began for the user, in ms. */
  since = 0;
  /** The host of a stream. */
  hostId?: number;
  /** How the service tells it to those who look on. */
  state: ActiveCall | null;
  /** The video that everybody watches together. */
  watch: WatchState | null = null;
  /** The service has let the user in. */
  joined = false;

  /** The user, or a moderator, wants the microphone off. `muted` also knows what else keeps it off. */
  silent = false;
  deaf = false;
  /** The user is in another call, and this one waits. */
  away = false;
  ptt = false;
  /** The key or the button of push-to-talk is held; without it, `silent` counts. */
  talking = false;
  /** The phone's loudspeaker, not its earpiece. */
  speaker = true;
  selfSpeaking = false;
  /** The user records it. */
  recording = false;
  /** What the user may do here, as the service has said last. */
  rights: CallRights;
  /** What the others were last told. */
  private told = '';

  constructor(
    readonly place: CallPlace,
    public mode: CallMode,
    /** The user sends nothing. */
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

  /** The others don't hear the user. */
  get muted(): boolean {
    return this.away || this.deaf || this.noSpeak || this.devices.micGone || (this.ptt ? !this.talking : this.silent);
  }
  /** What kept the microphone off here may not count elsewhere, and nobody else is to open it. */
  get off(): SwitchedOff {
    return { mic: this.silent || this.ptt || this.noSpeak, sound: this.deaf, camera: !this.devices.cameraOn };
  }
  /** The user goes on here with what they have begun elsewhere. */
  keepOff({ mic, sound, camera }: SwitchedOff): void {
    this.silent ||= mic;
    this.deaf ||= sound;
    // Elsewhere the user has said now whether they want to be seen.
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

  /** Lets the user hear what happens, where neither they nor the chat want it quiet. */
  sound(name: Sound): void {
    if (this.place.voice_sounds !== false) sfx(name);
  }

  /** Whether something that comes from somebody is to be seen or heard. */
  takes(userId: number, slot: Slot): boolean {
    const { muted, screen, video } = this.sent.get(userId) ?? {};
    return slot === 'mic' ? !muted : (slot === 'sound' ? screen : video) !== false;
  }

  /** Hears the frames of this call, as long as it lasts. */
  hear<T extends keyof CallFrames>(t: T, run: (d: CallFrames[T]) => void): void {
    const handler = (d: CallFrames[T]) => (d as { chat_id: number }).chat_id === this.chatId && run(d);
    bus.on(`ws:${t}` as keyof Events, handler as (payload: unknown) => void, { signal: this.signal });
  }

  /** Draws a part of the screen, now and after every change. */
  onChange(draw: () => void): void {
    this.draws.add(draw);
    draw();
  }

  /** The one place that makes everything as the fields say. */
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

  /** For what only the others have changed. */
  redraw(): void {
    for (const draw of this.draws) draw();
  }

  /** Tells the others what the user sends, when it isn't what they know. */
  tellMedia(anew = false): void {
    if (!this.since || this.viewer) return;
    const screen = this.sharing && !this.away;
    const { devices, muted, deaf, away, recording, off } = this;
    const media = { video: devices.cameraOn || screen, screen, muted, deaf: deaf || away, recording, off };
    const text = JSON.stringify(media);
    if (text === this.told && !anew) return;
    this.told = text;
    socket.send('gcall:media', { chat_id: this.chatId, ...media });
  }

  /** Asks to be let in: at first, and after every lost line. A call that ended meanwhile isn't begun anew, and nobody is called to it. */
  join(): void {
    const { chatId: chat_id, devices, mode, transport, joined, place } = this;
    const again = (joined || !!place.active_call) && { again: true, back: joined };
    socket.send('gcall:join', { chat_id, video: devices.cameraOn, mode, lk: !!transport?.served, ...again });
  }

  /** The user begins to talk, or stops. */
  speak(on: boolean): void {
    const speaking = on && !this.muted;
    if (speaking === this.selfSpeaking) return;
    this.selfSpeaking = speaking;
    socket.send('gcall:speak', { chat_id: this.chatId, on: speaking });
    bus.emit('gcall:selfspeak', { chat_id: this.chatId, on: speaking });
    this.redraw();
  }

  /** What the controls do, by their names. Each part of the call brings its own. */
  readonly actions: Record<string, () => unknown> = { leave: () => this.end() };

  async action(name: string): Promise<void> {
    await own(this.actions, name)?.();
    this.changed();
  }

  /** Leaves the call. `notify`: the service doesn't know yet. `why`: what the user is told. */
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
