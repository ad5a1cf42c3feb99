import { after, ignore } from '#core/async';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { ChatView } from '../view';
import { canRecord, hasContent, recordingKind, switchKind, updateBtn } from './field';
import { offerWays } from './ways';

const HOLD_MS = 230;
const WAYS_MS = 500;
/** A click that comes within so many ms after the finger has left belongs to the same touch. */
const CLICK_MS = 400;
/** For so many ms after sending, a tap on the button does nothing: it is the second half of a double tap. */
const TWICE_MS = 300;

const loadRecording = () => import('../recording/recording');

interface Press {
  pointer: number;
  x: number;
  y: number;
  /** The press has lasted long enough: the recording or the menu has begun. */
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
    // The recorder loads while the button is only held, so that nothing of what is said is lost.
    void loadRecording().catch(ignore);
    wait(HOLD_MS, () => {
      void record(mine);
      return true;
    });
  });

  on('pointermove', ({ pointerId, clientX, clientY }) => {
    if (press?.pointer === pointerId) view.writing.recording?.slide(clientX - press.x, clientY - press.y);
  });

  /** The finger has left, or the system took it away. */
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

  // The touch has done its work. Its click would hit what has opened beneath the finger.
  on('touchend', (event) => {
    if (event.cancelable && Date.now() - usedAt < CLICK_MS) event.preventDefault();
  });

  on('contextmenu', (event) => {
    event.preventDefault();
    // A long touch brings this event too.
    if ((event as PointerEvent).pointerType === 'touch' || view.writing.recording) return;
    if (hasContent(view)) offerWays(view);
    else if (canRecord) switchMode();
  });

  on('click', (event) => {
    const ends = Date.now() - usedAt < CLICK_MS;
    // A key can't be held and slid: it begins a recording that goes on by itself.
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
