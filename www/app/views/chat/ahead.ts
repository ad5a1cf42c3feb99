import type { Topic } from '#common/types';
import { isField } from '#kit/focus';
import { overlayStack } from '#kit/overlays';

/** Wide windows with a mouse: typing goes to the open conversation, wherever the focus is. */
export const deskInput = (): boolean => matchMedia('(min-width: 900px) and (pointer: fine)').matches;

/** The conversation that was just chosen and is still loading, and the text typed since. `from` had the focus at that moment. */
let awaited: { id: number; from: Element | null; text: string; askers: number } | null = null;

type GiveWay = (id: number, topic?: Topic | number) => (() => void) | undefined;

/** `open.ts` sets this: the conversation on screen gives way to the chosen one until the returned function is called. */
let giveWay: GiveWay = () => undefined;
export const onChosen = (run: GiveWay): void => {
  giveWay = run;
};

/** While a conversation loads, keeps what is typed for it: the old conversation is still on screen and would get the letters. */
export async function typeAhead<T>(id: number, topic: Topic | number | undefined, opening: Promise<T>): Promise<T> {
  const stay = giveWay(id, topic);
  if (awaited?.id !== id) awaited = { id, from: document.activeElement, text: '', askers: 0 };
  const mine = awaited;
  mine.askers++;
  try {
    return await opening;
  } finally {
    stay?.();
    if (!--mine.askers && awaited === mine) awaited = null;
  }
}

/** Hands the kept text to the conversation that has loaded. From here on its own field takes the keys. */
export function takeTyped(id: number): string {
  if (awaited?.id !== id) return '';
  const { text } = awaited;
  awaited = null;
  // The user hasn't seen this text in the field yet, so a typed Enter doesn't send it.
  return text.replace(/\n+$/, '');
}

function take(event: KeyboardEvent): void {
  const { key } = event;
  if (!awaited || event.isComposing || overlayStack.length || !deskInput()) return;
  const letter = [...key].length === 1;
  const command = letter && (event.ctrlKey || event.metaKey || event.altKey);
  if (key === 'Escape' || command) {
    // Escape and shortcuts lead away from the conversation, so the keys that follow aren't for it.
    awaited = null;
    return;
  }
  const focused = document.activeElement;
  if (focused !== awaited.from && isField(focused)) return;
  const { text } = awaited;
  // Before any letter, Enter and the space bar press the button that has the focus.
  if (!text && (key === 'Enter' || (key === ' ' && focused?.matches('button, a, summary')))) return;
  if (key === 'Backspace') awaited.text = [...text].slice(0, -1).join('');
  else if (key === 'Enter') awaited.text += '\n';
  else if (letter) awaited.text += key;
  else return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

document.addEventListener('keydown', take, true);
document.addEventListener('pointerdown', () => awaited && (awaited.from = null), true);
