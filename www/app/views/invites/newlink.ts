/*
 * Collects the settings for an additional invite link in a sheet and creates it. The chips and the
 * approval row keep their values in the document, and `submit` reads them there and posts them
 * with the name. After success the sheet closes, the link is copied if the browser allows it, and
 * `onDone` lets the caller refresh its list.
 */
import { LENGTHS } from '#common/limits';
import { api, requestKey } from '#core/api';
import { onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { copyText } from '#kit/clipboard';
import { bindForm, field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { checkRow, flip } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';

/**
 * Values are hours: 168 is 7 × 24, shown as «7 дней». Zero stands for no limit, here and in
 * `USES`.
 */
const HOURS: [number, string][] = [
  [0, 'Без срока'],
  [1, '1 час'],
  [24, '1 день'],
  [168, '7 дней'],
  [720, '30 дней'],
];
const USES: [number, string][] = [[0, 'Без лимита'], ...[1, 10, 50, 100].map((count): [number, string] => [count, String(count)])];

/**
 * The first entry starts out chosen, since `!i` is true at index 0. That is why both lists begin
 * with the unlimited choice.
 */
const chips = (name: string, label: string, list: [number, string][]): Html => html`
  <h2 class="section">${label}</h2>
  <div class="chips" role="radiogroup" aria-label="${label}" data-name="${name}">${list.map(
    ([value, text], i) => html`<button type="button" class="chip" role="radio" aria-checked="${!i}" data-value="${value}">${text}</button>`,
  )}</div>`;

/** Creates another invite link with its own limits. */
export function newLink(chatId: number, onDone: () => void): void {
  // Made once for the sheet, so a second try after an error sends the same key.
  const key = requestKey();
  const { el, close } = sheet({
    title: 'Новая ссылка',
    body: html`
      <form class="form invite-new">
        ${field('name', 'Название (видно только админам), например «Для коллег»', { max: LENGTHS.invite })}
        ${chips('expire_hours', 'Срок действия', HOURS)}
        ${chips('max_uses', 'Сколько человек могут вступить', USES)}
        <div class="actions">${checkRow('flip', 'Вступление по заявке', false, { sub: 'Человек отправит заявку, а вы решите, принять ли его' })}</div>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Создать ссылку</button>`,
  });
  // The names must stay in the order of the two variables, or hours and uses would be swapped.
  const [hours, uses] = ['expire_hours', 'max_uses'].map((name) => choices($(`[data-name="${name}"]`, el)!, () => {}));
  onActs(el, { flip: (element) => void flip(element) });
  bindForm($<HTMLFormElement>('form', el)!, {
    button: $('.btn.primary', el),
    async submit({ name }) {
      const { link } = await api.post<{ link: string }>(`/api/chats/${chatId}/invites`, {
        name,
        expire_hours: Number(hours.value),
        max_uses: Number(uses.value),
        key,
        approval: $('[data-act="flip"]', el)!.ariaChecked === 'true',
      });
      close();
      // Some browsers allow copying only right after a tap, and not after a request.
      if (!(await copyText(link, 'Ссылка создана и скопирована'))) toast('Ссылка создана');
      // Runs whether or not the copying worked, because the link exists by now.
      onDone();
    },
  });
}
