import { html } from '#kit/html';
import { icon } from '#kit/icons';
import type { Feature } from '../feature';
import { closePanel, isPanelOpen, openPanel } from '../panel/toggle';

/** The panel below the field, with emoji, stickers and GIFs. */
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
  onField: (view, field) => field.addEventListener('focus', () => closePanel(view)),
  onBack: closePanel,
};
