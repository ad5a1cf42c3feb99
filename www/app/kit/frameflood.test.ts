/*
 * Lets two sandboxed pages send messages from a nested frame and checks that the guard takes out
 * only the one that sends too many.
 */
import { afterEach, expect, test, vi } from 'vitest';
import './frameflood';
import { h, html } from './html';

afterEach(() => document.body.replaceChildren());

test('a page that floods the application with messages is removed, also from a frame of its own; a lively one stays', async () => {
  // Above 1000, each round posts to its own port and so starts the next one, without end.
  // Otherwise the page sends one round and then `done`.
  const say = (count: number) => `<script>
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      for (let at = 0; at < ${count}; at++) parent.parent.postMessage('', '*');
      ${count > 1000 ? 'port2.postMessage(0);' : "parent.parent.postMessage('done', '*');"}
    };
    port2.postMessage(0);
  </script>`;
  const open = (count: number) => {
    const page = `<iframe srcdoc="${say(count).replaceAll('"', '&quot;')}"></iframe>`;
    const frame = h(html`<iframe sandbox="allow-scripts" srcdoc="${page}"></iframe>`);
    document.body.append(frame);
    return frame;
  };
  const heard = vi.fn();
  addEventListener('message', ({ data }) => data === 'done' && heard());
  // 500 messages and `done` are 501, within the 1000 allowed at once.
  const lively = open(500);
  await vi.waitFor(() => expect(heard).toHaveBeenCalled());
  const noisy = open(20_000);
  const expelled = vi.fn();
  noisy.addEventListener('expelled', expelled);
  await vi.waitFor(() => expect(noisy.isConnected).toBe(false));
  expect([lively.isConnected, expelled.mock.calls.length]).toEqual([true, 1]);
});
