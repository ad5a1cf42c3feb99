import { fsize } from '#common/format';
import { type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { EditorTab } from '../studio';
import { AUD_RE, IMG_RE, VID_RE } from './kinds';

const KINDS: [kind: RegExp, show: (address: string) => Html, code: (path: string) => string][] = [
  [IMG_RE, (address) => html`<img src="${address}" alt="">`, (path) => `ctx.replyPhoto('${path}', 'подпись')`],
  [AUD_RE, (address) => html`<audio src="${address}" controls></audio>`, (path) => `bot.sendAudio(ctx.chat_id, '${path}')`],
  [VID_RE, (address) => html`<video src="${address}" controls playsinline></video>`, (path) => `bot.sendVideo(ctx.chat_id, '${path}')`],
];

/** The preview of a file that isn't text, with the code that sends it. `address` is its `blob:` address, if it has loaded. */
export function preview({ path, size = 0 }: EditorTab, address: string): HTMLElement {
  const [, show, code] = KINDS.find(([kind]) => kind.test(path)) ?? [];
  return h(html`
    <div class="ds-view">
      ${show && address ? show(address) : icon('file', 72)}
      <p><b>${path}</b><small>${fsize(size)}</small></p>
      ${code && html`<p class="ds-hint">Отправить из бота:<code>${code(path)}</code></p>`}
    </div>`);
}
