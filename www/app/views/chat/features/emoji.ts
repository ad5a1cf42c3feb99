import { html } from '#kit/html';
import { icon } from '#kit/icons';
import type { Feature } from '../feature';
import { besideKeys, closePanel, isPanelOpen, openPanel } from '../panel/toggle';

/** The button and the panel with emoji, stickers and GIFs. */
export const feature: Feature = {
  fieldParts: [
    {
      key: 'emoji',
      at: 'before',
      markup: html`<button class="icon-btn" data-act="emoji" aria-label="Эмодзи и стикеры" aria-expanded="false">${icon('smile')}</button>`,
    },
  ],
  fieldActs: (view) => ({ emoji: () => void (isPanelOpen(view) ? closePanel(view) : openPanel(view)) }),
  attachMenu: [
    { key: 'gif', icon: 'gif', label: 'GIF', when: ({ isSecret }) => !isSecret, run: (view) => openPanel(view, 'gif') },
    { key: 'sticker', icon: 'sticker', label: 'Стикеры', run: (view) => openPanel(view, 'stickers') },
  ],
  onField: (view, field) => field.addEventListener('focus', () => besideKeys() || closePanel(view)),
  onOpen({ el, signal }) {
    // With the focus on the emoji button, the next typed key would press it instead of going into the text.
    const keepFocus = (event: MouseEvent) => {
      if ((event.target as Element).closest('.emoji-panel button, [data-act="emoji"]')) event.preventDefault();
    };
    el.addEventListener('mousedown', keepFocus, { signal });
  },
  onBack: closePanel,
};
