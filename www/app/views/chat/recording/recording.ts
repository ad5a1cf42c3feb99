import { lastTurn, running } from '#core/calls';
import { socket } from '#core/net/socket';
import { confirmDlg } from '#kit/dialog';
import { isShut, openOverlay } from '#kit/overlays';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { VideoNoteRecorder } from '#media/recording/videonote';
import { VoiceRecorder } from '#media/recording/voice';
import { renderComposer } from '../composer/composer';
import type { RecordingKind } from '../composer/field';
import { hushPlayers } from '../players';
import type { ChatView } from '../view';
import { Panel } from './panel';
import { sendRecording } from './send';

/** Lengths of a recording in seconds. The others see "is recording" again every `TYPING_EVERY`. */
const SHORTEST = 0.7;
const LONGEST = { voice: 900, video: 60 };
const TYPING_EVERY = 4;

/** Distances in pixels: sliding left cancels, sliding up locks. */
const CANCEL = 120;
const LOCK = 90;

/** The call that the user is in, also in another window. */
const talk = () => running.one ?? running.group ?? lastTurn();

/** One recording, from opening the devices until it is sent or discarded. */
export class Recording {
  /** A locked recording goes on without a finger on the button. */
  locked = false;
  private readonly recorder: VoiceRecorder | VideoNoteRecorder;
  private readonly life = new AbortController();
  private panel: Panel | null = null;
  private pausedAt = 0;
  private pausedMs = 0;
  /** The second of the recording at which the others were last told of it. */
  private typingSentAt = 0;
  /** The call during which the user has chosen to record. A new call pauses the recording. */
  private talk = talk();

  constructor(
    private readonly view: ChatView,
    private readonly button: HTMLElement,
    private readonly kind: RecordingKind,
  ) {
    this.recorder = kind === 'voice' ? new VoiceRecorder() : new VideoNoteRecorder();
  }

  /** Opens the devices and starts. Until then, lifting the finger cancels silently: it may have gone to the browser's permission prompt. */
  async begin(): Promise<void> {
    const { view, recorder, kind, life } = this;
    const { signal } = life;
    signal.addEventListener(
      'abort',
      openOverlay(() => void this.stepBack()),
    );
    view.signal.addEventListener('abort', () => this.cancel(), { signal });
    hushPlayers(view);
    try {
      await recorder.start();
    } catch {
      if (signal.aborted) return;
      this.end();
      toast(kind === 'voice' ? 'Нет доступа к микрофону' : 'Нет доступа к камере');
      return;
    }
    const acts = { discard: () => this.discard(), pause: () => this.togglePause() };
    this.panel = new Panel({ view, button: this.button, recorder, limit: LONGEST[kind], acts, signal });
    if (this.locked) this.panel.showLocked();
    // The microphone or camera was disconnected. What was recorded until then can still be sent.
    recorder.rec?.addEventListener('stop', () => this.markPaused(), { signal });
    this.sendTyping();
    const timer = setInterval(() => this.tick(), 100);
    signal.addEventListener('abort', () => clearInterval(timer));
  }

  /** The recorded time, without pauses. */
  private get seconds(): number {
    return ((this.pausedAt || Date.now()) - this.recorder.t0 - this.pausedMs) / 1000;
  }

  private tick(): void {
    if (this.pausedAt) return;
    const { seconds, view, kind } = this;
    this.panel?.showTime(seconds);
    if (seconds - this.typingSentAt >= TYPING_EVERY) this.sendTyping();
    if (seconds >= LONGEST[kind]) void this.send();
    // Pauses when the conversation is covered or a call comes in: the user no longer speaks to this chat.
    else if (!view.onTop || isShut() || (talk() && talk() !== this.talk)) {
      this.talk = talk();
      this.lock();
      this.togglePause();
    }
  }

  private sendTyping(): void {
    this.typingSentAt = this.seconds;
    socket.send('typing', { chat_id: this.view.id, topic_id: this.view.topicId, kind: this.kind });
  }

  /** Follows the finger on the button. */
  slide(x: number, y: number): void {
    if (this.locked) return;
    this.panel?.showSlide(Math.max(0, -x), Math.max(0, -y));
    if (x < -CANCEL) {
      haptic(20);
      this.cancel();
    } else if (y < -LOCK) this.lock();
  }

  lock(): void {
    if (this.locked) return;
    this.locked = true;
    haptic(15);
    this.panel?.showLocked();
  }

  togglePause(): void {
    const { rec } = this.recorder;
    try {
      if (this.pausedAt) {
        rec?.resume();
        this.pausedMs += Date.now() - this.pausedAt;
        this.pausedAt = 0;
        this.panel?.showPaused(false);
      } else {
        rec?.pause();
        this.markPaused();
      }
      haptic(10);
    } catch {
      toast('Пауза не поддерживается на этом устройстве');
    }
  }

  private markPaused(): void {
    this.pausedAt ||= Date.now();
    this.panel?.showPaused(true);
  }

  async send(): Promise<void> {
    const { view, recorder, kind, panel, seconds } = this;
    if (!panel) return this.cancel();
    this.end();
    // Some browsers lose the end of a paused recording when it is stopped, so it is resumed first.
    if (recorder.rec?.state === 'paused') recorder.rec.resume();
    const recorded = await recorder.stop();
    if (!recorded) return;
    if (seconds < SHORTEST) {
      toast('Слишком короткая запись', 1200);
      return;
    }
    haptic(10);
    await sendRecording(view, kind === 'voice' ? 'voice' : 'videonote', { ...recorded, duration: seconds });
  }

  private discard(): void {
    haptic(15);
    this.cancel();
  }

  /** Pauses the recording and asks before it is thrown away. Null when there is too little to ask about. */
  mayLeave(): Promise<boolean> | null {
    if (!this.panel || this.seconds < SHORTEST) return null;
    this.lock();
    if (!this.pausedAt) this.togglePause();
    return confirmDlg('Удалить запись?', '', 'Удалить', true).then((agreed) => !!agreed);
  }

  /** A step back ends the recording, and not the conversation. */
  private async stepBack(): Promise<void> {
    if ((await this.mayLeave()) ?? true) this.cancel();
  }

  cancel(): void {
    this.recorder.cancel();
    this.end();
  }

  /** Removes the recording's elements and shows the text field again. */
  private end(): void {
    const { view, life } = this;
    if (life.signal.aborted) return;
    life.abort();
    view.writing.recording = null;
    if (!view.signal.aborted) renderComposer(view);
  }
}

/** Starts a recording. `locked`: no finger needs to hold the button. */
export function startRecording(view: ChatView, button: HTMLElement, kind: RecordingKind, locked: boolean): void {
  const recording = new Recording(view, button, kind);
  recording.locked = locked;
  view.writing.recording = recording;
  void recording.begin();
}
