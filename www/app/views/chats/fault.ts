import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

/** Stands in the place of what didn't come. The list around it answers `again`. */
export const fault = (error: unknown): Html => html`
  <div class="empty">
    ${icon('info', 48)}<h3>${(error as Error).message}</h3><p>Проверьте сеть и попробуйте ещё раз</p>
    <button class="btn" data-act="again">Повторить</button>
  </div>`;
