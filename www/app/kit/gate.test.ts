/*
 * Opens gates of several levels over a small application and checks which of them can be seen and
 * used, and who gets the keys. `raise` builds each gate; the tests then read `hidden` and `inert`,
 * or type through `userEvent` where the focus and default actions matter. The open gates are state
 * of the module, which the tests share, so each test closes the gates that it opens.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openGate } from './gate';
import { $, h, html } from './html';
import { handleBack } from './pages';

let app: HTMLElement;
beforeEach(() => {
  app = h(html`<div id="app"><input></div>`);
  document.body.append(app);
});
afterEach(() => app.remove());

const raise = (level: 'mail' | 'chat code' | 'app lock', more: object = {}) => {
  const el = h(html`<section><button>${level}</button></section>`);
  return { el, ...openGate(el, { level, ...more }) };
};

test('of several gates the highest is there, whichever came first, and each gives way to the next', () => {
  // The highest gate opens first and the middle one last, so `openGate` has to insert both below
  // and between.
  const lock = raise('app lock', { hides: true });
  const mail = raise('mail');
  const pad = raise('chat code');
  const standing = () => [lock, pad, mail].map(({ el }) => !el.hidden && !el.inert);
  // `hides` sets `content-visibility` on the application, which `inert` doesn't tell; the field in
  // it shows whether it is drawn.
  const drawn = () => $('input', app)!.checkVisibility({ contentVisibilityAuto: true });
  expect([standing(), app.inert, drawn()]).toEqual([[true, false, false], true, false]);
  lock.close();
  expect([standing(), app.inert, drawn()]).toEqual([[false, true, false], true, true]);
  pad.close();
  expect([standing(), app.inert]).toEqual([[false, false, true], true]);
  mail.close();
  expect(app.inert).toBe(false);
});

test('a gate learns when nothing stands above it any more', () => {
  let times = 0;
  const lock = raise('app lock');
  const pad = raise('chat code', { onTop: () => times++ });
  expect(times).toBe(0);
  lock.close();
  expect(times).toBe(1);
  pad.close();
  raise('mail', { onTop: () => times++ }).close();
  expect(times).toBe(2);
});

test('keys and steps back are for the gate, until it has gone', async () => {
  const seen: string[] = [];
  const note = ({ key }: KeyboardEvent) => void seen.push(key);
  document.addEventListener('keydown', note);
  let steps = 0;
  const gate = raise('chat code', { onBack: () => steps++ });
  await userEvent.keyboard('{Escape}a');
  // The two steps are Escape and `handleBack()`. The listener on the document hears nothing, since
  // the gate takes keys at the window while they are captured.
  expect([handleBack(), steps, seen]).toEqual([true, 2, []]);
  gate.close();
  await userEvent.keyboard('b');
  expect([handleBack(), steps, seen]).toEqual([false, 2, ['b']]);
  document.removeEventListener('keydown', note);
});

test.each([
  ['its field', "document.querySelector('input').focus()", true],
  ['itself', 'window.focus()', false],
])('a page in a frame takes no key that is typed for a gate, however often it wants the focus for %s', async (_, grab, stays) => {
  const greedy = `<input autofocus><script>
    addEventListener('keydown', ({ key }) => parent.postMessage('took ' + key, '*'));
    setInterval(() => { ${grab}; parent.postMessage('tried', '*'); }, 20);
  </script>`;
  const told: string[] = [];
  const note = ({ data }: MessageEvent) => void told.push(data);
  addEventListener('message', note);
  const frame = h(html`<iframe sandbox="allow-scripts" srcdoc="${greedy}"></iframe>`);
  app.append(frame);
  frame.focus();
  await vi.waitUntil(() => document.activeElement === frame);
  let typed = '';
  const gate = raise('app lock', { onKey: ({ key }: KeyboardEvent) => (typed += key) });
  told.length = 0;
  // A page that focuses its own field may stay, so four messages are awaited to know that it
  // tried. One that takes the focus must lose its frame.
  await vi.waitUntil(() => (stays ? told.length > 3 : !frame.isConnected));
  await userEvent.keyboard('2580');
  expect([typed, told.filter((one) => one !== 'tried')]).toEqual(['2580', []]);
  gate.close();
  removeEventListener('message', note);
});

test('a key that is still held when it has closed the gate does nothing beneath', async () => {
  const field = $<HTMLInputElement>('input', app)!;
  field.focus();
  const onKey = (event: KeyboardEvent) => {
    event.preventDefault();
    gate.close();
  };
  const gate = raise('app lock', { onKey });
  // Presses 0 with three `keydown` events and doesn't let go. The first closes the gate and gives
  // the focus back to the field, where the repeated ones would type.
  await userEvent.keyboard('{0>3}');
  expect([document.activeElement, field.value]).toEqual([field, '']);
  await userEvent.keyboard('{/0}1');
  expect(field.value).toBe('1');
});

test('while the lock of the application still loads, no other gate opens the way', () => {
  // Only the presence of this mark counts; opening a gate of the level `app lock` deletes it.
  app.dataset.awaitsLock = '';
  raise('chat code').close();
  expect(app.inert).toBe(true);
  raise('app lock', { hides: true }).close();
  expect(app.inert).toBe(false);
});
