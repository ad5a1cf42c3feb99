import { after, ignore } from '#core/async';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';
import { canRecord, hasContent, recordingKind, switchKind, updateBtn } from './field';
import { offerWays } from './ways';

const HOLD_MS = 230;
const WAYS_MS = 500;
/** A click within so many ms after the finger was lifted belongs to the same touch. */
const CLICK_MS = 400;
/** For so many ms after sending, the button ignores taps: the second half of a double tap would start a recording. */
const TWICE_MS = 300;

const loadRecording = () => import('../recording/recording');

interface Press {
  pointer: number;
  x: number;
  y: number;
  /** The press was long enough to start the recording or open the menu. */
  held: boolean;
  stopWaiting(): void;
}

/**
 * The round button beside the field. With something to send, a tap sends it and a long press offers other ways. With an
 * empty field, holding it records a voice message or a round video, and a tap switches between the two.
 */
export function bindSendButton(view: ChatView, button: HTMLElement): void {
  const { signal } = view;
  let press: Press | null = null;
  let usedAt = 0;
  let sentAt = 0;
  const isTwice = () => Date.now() - sentAt < TWICE_MS;

  const record = async (holder: Press | null) => {
    haptic(25);
    const { startRecording } = await loadRecording();
    if (press !== holder || view.writing.recording || signal.aborted) return;
    startRecording(view, button, recordingKind(), !holder);
  };
  const on = <T extends keyof HTMLElementEventMap>(type: T, run: (event: HTMLElementEventMap[T]) => void) =>
    button.addEventListener(type, run, { signal });

  on('pointerdown', ({ pointerId, isPrimary, clientX, clientY, button: pressed }) => {
    if (pressed || !isPrimary || view.writing.recording || isTwice()) return;
    press?.stopWaiting();
    const mine: Press = { pointer: pointerId, x: clientX, y: clientY, held: false, stopWaiting: () => {} };
    press = mine;
    const wait = (ms: number, run: () => boolean) => {
      mine.stopWaiting = after(ms, () => (mine.held = run()), signal);
    };
    if (hasContent(view)) return wait(WAYS_MS, () => offerWays(view));
    if (!canRecord) return;
    button.setPointerCapture(pointerId);
    // The recorder's module loads during the long press: otherwise the first words would be lost.
    void loadRecording().catch(ignore);
    wait(HOLD_MS, () => {
      void record(mine);
      return true;
    });
  });

  on('pointermove', ({ pointerId, clientX, clientY }) => {
    if (press?.pointer === pointerId) view.writing.recording?.slide(clientX - press.x, clientY - press.y);
  });

  /** Also runs when the system cancels the touch. */
  const release = (pointer: number, tapped: boolean) => {
    if (press?.pointer !== pointer) return;
    const { held, stopWaiting } = press;
    stopWaiting();
    press = null;
    if (held) usedAt = Date.now();
    if (held && !view.writing.recording?.locked) void view.writing.recording?.send();
    else if (!held && tapped && !hasContent(view) && canRecord) switchMode();
  };
  const switchMode = () => {
    switchKind();
    haptic(8);
    updateBtn(view);
    toast(`Удерживайте для записи ${recordingKind() === 'voice' ? 'голосового' : 'видеосообщения'}`, 1500);
  };
  on('pointerup', ({ pointerId }) => release(pointerId, true));
  on('pointercancel', ({ pointerId }) => release(pointerId, false));
  on('pointerleave', () => hasContent(view) && press?.stopWaiting());

  // The touch has already sent the text or opened something: its click would hit what is under the finger by then.
  on('touchend', (event) => {
    if (event.cancelable && Date.now() - usedAt < CLICK_MS) event.preventDefault();
  });

  on('contextmenu', (event) => {
    event.preventDefault();
    // Android also fires `contextmenu` on a long touch, which the timer above has already handled.
    if ((event as PointerEvent).pointerType === 'touch' || view.writing.recording) return;
    if (hasContent(view)) offerWays(view);
    else if (canRecord) switchMode();
  });

  on('click', (event) => {
    const ends = Date.now() - usedAt < CLICK_MS;
    // A key can't be held and slid like a finger, so it starts a recording that is locked from the beginning.
    const byKey = !event.detail && canRecord && !hasContent(view) && !isTwice();
    if (!ends && !view.writing.recording && !byKey) {
      if (hasContent(view)) sentAt = Date.now();
      return;
    }
    event.stopPropagation();
    if (ends) return;
    if (view.writing.recording) void view.writing.recording.send();
    else void record(null);
  });
}
