import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { botActs, makeRoom, renderKeys, renderMenu } from '../composer/botkeys';
import type { Feature } from '../feature';

/** What a bot puts around the field: its menu, and the keyboard that answers it. */
export const feature: Feature = {
  fieldParts: [
    { key: 'botMenu', at: 'before', markup: html`<button class="c-menu" data-act="menu" hidden></button>`, draw: renderMenu },
    {
      key: 'keysToggle',
      at: 'after',
      markup: html`<button class="icon-btn" data-act="keys" aria-label="Клавиатура бота" hidden>${icon('keyboard')}</button>`,
    },
    { key: 'keys', at: 'under', markup: html`<div class="c-keys" hidden></div>`, draw: renderKeys },
  ],
  fieldActs: botActs,
  onField: (view, field) => field.addEventListener('input', () => makeRoom(view)),
};
