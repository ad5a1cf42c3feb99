import { own } from '#common/own';

const MODIFIERS: Record<string, string> = {
  ControlLeft: 'LCtrl',
  ControlRight: 'RCtrl',
  AltLeft: 'LAlt',
  AltRight: 'RAlt',
  ShiftLeft: 'LShift',
  ShiftRight: 'RShift',
  MetaLeft: 'Win',
  MetaRight: 'Win',
};

const NAMES: Record<string, string> = {
  Backquote: '`',
  Minus: '-',
  Equal: '=',
  BracketLeft: '[',
  BracketRight: ']',
  Backslash: '\\',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Space: 'Space',
  CapsLock: 'CapsLock',
  Tab: 'Tab',
  Insert: 'Insert',
  Delete: 'Delete',
  Home: 'Home',
  End: 'End',
  PageUp: 'PageUp',
  PageDown: 'PageDown',
  Pause: 'Pause',
  ScrollLock: 'ScrollLock',
  ArrowUp: 'Up',
  ArrowDown: 'Down',
  ArrowLeft: 'Left',
  ArrowRight: 'Right',
};

/** The name of a key by its place on the keyboard, whatever the layout; empty for one that is no hotkey. */
function nameOf(code: string): string {
  const [, sign, ofPad] = /^(?:(?:Key|Digit)([A-Z\d])|Numpad(\w+))$/.exec(code) ?? [];
  if (ofPad) return `Num${ofPad}`;
  return sign ?? (/^F[1-9]\d?$/.test(code) ? code : own(NAMES, code)) ?? '';
}

/** What was pressed, as hotkeys are kept: "Ctrl+Shift+M", "LCtrl" alone, "Mouse4". Empty when it can be none. */
export function comboOf(event: KeyboardEvent | MouseEvent): string {
  if (event instanceof MouseEvent) return event.button >= 3 ? `Mouse${event.button + 1}` : '';
  const modifier = own(MODIFIERS, event.code);
  if (modifier) return modifier;
  const name = nameOf(event.code);
  if (!name) return '';
  const held = [event.ctrlKey && 'Ctrl', event.altKey && 'Alt', event.shiftKey && 'Shift', event.metaKey && 'Win'];
  return [...held.filter(Boolean), name].join('+');
}

/** The key itself, without what is held with it. */
export const mainKey = (combo: string): string => combo.slice(combo.lastIndexOf('+') + 1);

/** A key that one also types with, or that moves the caret: a field may want it for itself. */
export const isPlain = (combo: string): boolean => !/\+|^(?:[LR](?:Ctrl|Alt|Shift)|Win|F\d+|Mouse\d+)$/.test(combo);

export const keyLabel = (combo: string): string =>
  combo.replace('`', 'Ё (`)').replace('Mouse4', 'Боковая кнопка мыши 1').replace('Mouse5', 'Боковая кнопка мыши 2') || 'Не задано';
