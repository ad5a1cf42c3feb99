/*
 * Adds two hidden containers above the text field and keeps the code for formatting, mentions and
 * inline bots unloaded until typing calls for it. When a chat gets its field, `onField` starts
 * following the selection and sets up to two watchers on the text before the caret, depending on
 * the kind of chat. A watcher begins its helper once and then steps aside, while the selection is
 * followed until the view's signal aborts.
 */
import { after, ignore } from '#core/async';
import { html } from '#kit/html';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

const formats = () => import('../typing/format');
const mentions = () => import('../typing/mentions');
const inlineBots = () => import('../typing/inlinebots');

/** Runs `begin` when the text before the caret first matches `wanted`. If its module doesn't load, the next key tries again. */
function once(field: HTMLTextAreaElement, wanted: RegExp, begin: () => Promise<void>): void {
  const watch = () => {
    if (!wanted.test(field.value.slice(0, field.selectionStart))) return;
    // Watching stops before the module arrives, so keys typed during the load don't begin it a
    // second time.
    field.removeEventListener('input', watch);
    begin().catch(() => field.addEventListener('input', watch));
  };
  field.addEventListener('input', watch);
}

/** Shows the formatting bar while text is selected in the field. */
function followSelection({ signal }: ChatView, field: HTMLTextAreaElement, bar: HTMLElement): void {
  const isSelected = () => document.activeElement === field && field.selectionEnd > field.selectionStart;
  const follow = async () => {
    if (isSelected() && !bar.childElementCount) {
      const { drawFormats } = await formats();
      // Two selection changes can wait for the same import. The second finds the bar filled and
      // must not draw it again.
      if (!bar.childElementCount) drawFormats(bar, field);
    }
    // The selection is read anew, because it may have gone while the module loaded.
    bar.hidden = !isSelected();
  };
  const update = () => void follow().catch(ignore);
  document.addEventListener('selectionchange', update, { signal });
  // The check after a blur waits 150 ms, so the bar doesn't vanish at once, and stays if the focus
  // and selection are back by then.
  field.addEventListener('blur', () => after(150, update, signal));
}

/** Formatting, mentions and inline bots. */
export const feature: Feature = {
  fieldParts: [
    { key: 'format', at: 'above', markup: html`<div class="type-bar" role="toolbar" aria-label="Форматирование" hidden></div>` },
    { key: 'inline', at: 'above', markup: html`<div class="type-list" hidden></div>` },
  ],
  onField: (view, field) => {
    const { type } = view.chat;
    followSelection(view, field, view.$('.type-bar')!);
    if (type === 'group' || type === 'channel') once(field, /(?:^|\s)@[^\s@]*$/, async () => (await mentions()).offerMentions(view, field));
    if (!view.isSecret) once(field, /^@\w+bot\s/i, async () => (await inlineBots()).askInline(view, field, view.$('.type-list')!));
  },
};
