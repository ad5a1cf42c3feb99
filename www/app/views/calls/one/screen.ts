/*
 * Shows one private call in a window and turns taps on its buttons into actions on the call. The
 * call object holds the state and gets `draw` as its callback. `draw` rebuilds the markup from the
 * current stage, then sets what markup can't carry: tracks, volume, mirroring, ringtone and
 * loudspeaker. Buttons reach `act` by name, which changes the call or its devices and draws again.
 * A draw that finds the stage ended also closes the window.
 */
import { ignore } from '#core/async';
import './screen.css';
import { dur } from '#common/format';
import { own } from '#common/own';
import type { Face, User } from '#common/types';
import { seal } from '#core/account/seal';
import { mediaUrl } from '#core/address';
import { bus } from '#core/bus';
import { turnTo } from '#core/calls';
import { maskOf } from '#core/messages/preview';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { changed } from '#kit/resting';
import { ringtone } from '#kit/sounds';
import { toast } from '#kit/toast';
import { stayLit } from '../awake';
import { film, keepWhole } from '../film';
import { noCalls } from '../media/connection';
import { phone } from '../phone';
import { applySink } from '../voice/prefs';
import { AWAY, CallWindow, controls, hushPage, micKey, speakerKey } from '../window';
import { OneCall, type Stage } from './call';
import { movable } from './movable';

/**
 * The stages whose text depends on nothing else. `status` handles "incoming", "connected" and
 * "ended" before it looks here and asserts that a text exists, so a new stage needs an entry here
 * or a branch there.
 */
const STAGES: Partial<Record<Stage, string>> = {
  opening: 'Соединение…',
  calling: 'Звоним…',
  ringing: 'Вызов…',
  connecting: 'Соединение…',
  reconnecting: 'Переподключение…',
  failed: 'Не удалось соединиться',
};

/**
 * Reasons for the end of a call. One without an entry, such as "hangup", gets the general text in
 * `status`.
 */
const ENDS: Record<string, string> = {
  busy: 'Линия занята',
  timeout: 'Нет ответа',
  privacy: 'Пользователь ограничил звонки',
  unavailable: 'Абонент недоступен',
  failed: 'Не удалось соединиться',
  lost: 'Связь потеряна',
  answered_elsewhere: 'Отвечено на другом устройстве',
  answered_in_window: 'Отвечено в другом окне',
};

/** Plays a track in an element. Browsers refuse to play before the first tap on the page, so this is called again after each change. */
function play(element: HTMLMediaElement, track: MediaStreamTrack | undefined): void {
  const [before] = (element.srcObject as MediaStream | null)?.getTracks() ?? [];
  // Compares the tracks, not the streams: a running call is drawn every second, and a new stream
  // each time would restart playback.
  if (before !== track) element.srcObject = track ? new MediaStream([track]) : null;
  // A refusal is ignored, because the element stays paused and the next draw tries again.
  if (track && element.paused) element.play().catch(ignore);
}

/** The screen of a private call: it draws the stage, rings and handles the controls. */
export class OneScreen {
  readonly call: OneCall;
  private readonly window: CallWindow;
  private readonly film: HTMLElement;
  private readonly voice: HTMLAudioElement;
  private readonly own: HTMLElement;
  /** The loudspeaker is on, not the earpiece. */
  private speaker: boolean;
  /**
   * Whether the first choice of loudspeaker or earpiece was passed to the phone, so that later
   * draws don't send it again.
   */
  private speakerSet = false;
  /**
   * Stops the ringtone; set only while it plays.
   */
  private quiet?: () => void;
  /** The caller's chat is locked or hidden: their name shows only after the call was accepted. */
  private guarded = false;

  constructor(id: string, peer: User, video: boolean, outgoing: boolean) {
    // `draw` needs the window and the elements that are assigned further down, so the call must
    // not report a change before the constructor has set them.
    const call = new OneCall(id, peer, video, outgoing, () => this.draw());
    this.call = call;
    // A video call starts on the loudspeaker, a voice call on the earpiece.
    this.speaker = video;
    if (!outgoing) {
      const chat = [...state.chats.values()].find((chat) => chat.peer?.id === peer.id && (chat.locked || chat.hidden));
      this.guarded = !!chat;
      phone.ring(call, maskOf(chat ?? {})?.title ?? peer.name, video);
    } else phone.start(call, peer.name);
    hushPage();
    // Read after `guarded` is set, since the mask depends on it.
    const title = this.face.name!;
    this.window = new CallWindow({
      cls: 'one-call',
      title,
      icon: 'phone',
      act: (name) => void this.act(name),
      label: outgoing ? title : `${this.status}: ${title}`,
    });
    const { el } = this.window;
    if (!outgoing) changed(el);
    // The lookups below need this markup. Later draws go on using the elements found here, so a
    // redraw has to keep them in place.
    redraw(el, this.content());
    this.film = $('.call-film', el)!;
    keepWhole(el, call.signal);
    this.voice = $('audio', el)!;
    this.own = $('.call-self', el)!;
    $<HTMLVideoElement>('video', this.own)!.srcObject = call.devices.preview;
    movable(this.own, el, call.signal);
    // During a video call, a tap hides the controls or shows them again. In the capture phase, because a click may redraw the
    // tapped button.
    const bare = ({ target }: Event) => call.seen && !(target as Element).closest('button, .call-self') && el.classList.toggle('bare');
    el.addEventListener('click', bare, { capture: true });
    // Keeps the running time current. Stages without a start time, except "incoming", are redrawn
    // only when something changes.
    const tick = setInterval(() => (call.since || call.stage === 'incoming') && this.draw(), 1000);
    call.signal.addEventListener('abort', () => clearInterval(tick));
    // `seal.on` decides whether the name shows, so locking or unlocking has to redraw at once.
    for (const turn of ['applock:shut', 'applock:opened'] as const) bus.on(turn, () => this.draw(), { signal: call.signal });
    // The ringtone starts in `draw`, so without this first one the call would stay silent until
    // the next change or tick.
    this.draw();
  }

  restore(): void {
    this.window.restore();
  }

  /** Whether the other person's name is hidden, for a protected chat or on the lock screen. */
  private get veiled(): boolean {
    return this.guarded || seal.on;
  }

  /**
   * The mask has neither avatar nor color, so the picture behind the call disappears together with
   * the name.
   */
  private get face(): Face {
    return this.veiled ? { name: maskOf({ locked: true })!.title } : this.call.peer;
  }

  private get time(): string {
    // `since` is in milliseconds: 65000 ms after the start, `dur` gets 65.
    return dur((Date.now() - this.call.since) / 1000);
  }

  private get status(): string {
    const { stage, video, reason } = this.call;
    if (stage === 'incoming') return video ? 'Входящий видеозвонок' : 'Входящий звонок';
    if (stage === 'connected') return this.call.away ? AWAY : this.time;
    if (stage === 'ended') return own(ENDS, reason!) ?? 'Звонок завершён';
    return STAGES[stage]!;
  }

  /** Whether the camera is on, or will be as soon as the devices are open. */
  private get filming(): boolean {
    const { devices, video } = this.call;
    return devices.mic ? devices.cameraOn : video;
  }

  private keys(): Html | null {
    const { stage, video, devices } = this.call;
    if (stage === 'ended') return null;
    if (stage === 'incoming')
      return html`<div class="call-answer">
        <button data-act="decline">${icon('phoneDown', 32)}Отклонить</button>
        <button class="yes" data-act="accept">${icon(video ? 'video' : 'phone', 32)}Принять</button>
      </div>`;
    const { filming } = this;
    return controls([
      ...speakerKey('Динамик', this.speaker),
      { act: 'camera', icon: filming ? 'video' : 'videoOff', label: 'Камера', on: filming },
      ...(devices.cameraOn ? [{ act: 'flip', icon: 'flip', label: 'Повернуть' } as const] : []),
      micKey(devices.micOn),
      { act: 'end', icon: 'phoneDown', label: 'Завершить', end: true },
    ]);
  }

  private content(): Html {
    const { call, face } = this;
    const { seen, stage, since } = call;
    const picture = mediaUrl(face.avatar);
    // Screen readers would read the running time every second.
    const role = stage === 'connected' ? 'timer' : 'status';
    const person = this.veiled
      ? html`<span class="avatar g0" style="--sz:128px"><span class="av">${icon('lock', 56)}</span></span>`
      : avatar(face, 128);
    // `& 7` keeps the color class between g0 and g7: color 10 gives g2, and a missing color g0.
    return html`
      <div class="call-back g${(face.color ?? 0) & 7}">${picture && html`<img src="${picture}" alt="">`}</div>
      ${film()}
      <audio data-keep="voice"></audio>
      <header class="call-head">
        <button class="icon-btn" data-act="minimize" aria-label="Свернуть">${icon('minimize', 28)}</button>
        ${seen && html`<div class="grow"><b><span class="name">${face.name}</span></b><small role="${role}">${this.status}</small></div>`}
      </header>
      <div class="call-self" data-keep="own" hidden><video muted autoplay playsinline></video></div>
      ${!seen && html`<div class="call-who">${since || stage === 'ended' ? person : html`<span class="call-rings">${person}</span>`}<h2>${face.name}</h2><p role="${role}">${this.status}</p></div>`}
      ${this.keys()}`;
  }

  private draw(): void {
    const { call, window } = this;
    const { stage, devices, seen, tracks } = call;
    // Lifted only once the call was accepted. A call that ends unanswered goes from "incoming" to
    // "ended" and keeps the name hidden on its last screen.
    if (stage !== 'incoming' && stage !== 'ended') this.guarded = false;
    window.rings = stage === 'incoming';
    // While the call rings, the label from the constructor stays, which names the kind of call as
    // well.
    if (!window.rings) window.rename(this.face.name!);
    redraw(window.el, this.content());
    window.el.classList.toggle('video', seen);
    // Taps toggle `bare` only while there is a picture, so without this the controls could stay
    // hidden for good.
    if (!seen) window.el.classList.remove('bare');
    this.film.hidden = !seen;
    play($<HTMLVideoElement>('video', this.film)!, tracks.get('picture'));
    play(this.voice, tracks.get('mic'));
    applySink(this.voice);
    // On hold, the track stays in the element and is only silenced.
    this.voice.muted = call.away;
    this.own.hidden = !devices.cameraOn || stage === 'ended';
    this.own.classList.toggle('call-mirror', devices.facing === 'user');
    stayLit(call, stage !== 'ended' && (seen || devices.cameraOn));
    if (call.since && stage !== 'ended') window.tick(this.time);

    // `??=` starts a single ringtone however often this runs. In any other stage it is stopped
    // once, and `void` empties the field again.
    if (stage === 'calling' || stage === 'ringing' || stage === 'incoming') this.quiet ??= ringtone(call.outgoing);
    else this.quiet = void this.quiet?.();
    // `phone` remembers the choice only for calls that were passed to `start`, so that has to come
    // first.
    if (!this.speakerSet && devices.mic) {
      this.speakerSet = true;
      phone.speak(call, this.speaker);
    }
    if (stage === 'ended') this.close();
  }

  private close(): void {
    const { reason, endedHere } = this.call;
    phone.end(this.call);
    if (reason === 'error' && endedHere) toast('Нет доступа к микрофону');
    // After hanging up themselves, the user needs no explanation, so the window goes sooner. Other
    // endings leave the reason readable for longer.
    this.window.close(reason === 'hangup' && endedHere ? 400 : 1400);
  }

  private loud(speaker: boolean): void {
    this.speaker = speaker;
    phone.speak(this.call, speaker);
  }

  /**
   * Answering and ending return early. The loudspeaker works even on hold, while other buttons
   * then only bring the call back. A device failure becomes a toast, and the draw still follows,
   * so that the buttons show the actual state.
   */
  async act(name: string): Promise<void> {
    const { call } = this;
    const { devices } = call;
    if (name === 'accept') {
      // The call may have been accepted on the phone's own call screen.
      if (call.stage !== 'incoming') return;
      // It keeps ringing: the user can still answer on another device.
      const refused = noCalls();
      if (refused) return void toast(refused);
      // The next draw removes the tapped button, which would lose the focus.
      this.window.el.focus({ preventScroll: true });
      // Makes the call a running one for `phone`, which until now counted it as ringing.
      phone.start(call, call.peer.name);
      return call.accept();
    }
    if (name === 'decline' || name === 'end') return call.decline();
    // Builds a handler for a failed device request. Once the call is over, a late failure shows
    // nothing.
    const failed = (text: string) => () => void (call.signal.aborted || toast(text));
    if (name === 'speaker') this.loud(!this.speaker);
    // The first tap only takes this call off hold.
    else if (call.away) return turnTo('one');
    if (name === 'mute') {
      devices.setMic(!devices.micOn);
      if (devices.micGone) await devices.switchMic().catch(failed('Нет доступа к микрофону'));
    }
    if (name === 'flip') await devices.flip().catch(failed('Не удалось переключить камеру'));
    if (name === 'camera') {
      // Toggles what the button shows, not `cameraOn`: in a video call whose devices are still
      // opening, `filming` is true, so a tap asks for false.
      await devices.setCamera(!this.filming).catch(failed('Нет доступа к камере'));
      // Checked after the wait, because the camera may have failed to open. Turning it off leaves
      // the loudspeaker as it is.
      if (devices.cameraOn && !this.speaker) this.loud(true);
    }
    // The call may have ended during one of the waits above.
    if (!call.signal.aborted) this.draw();
  }
}
