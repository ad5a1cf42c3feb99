/*
 * Lists the account's passkeys and lets the user add, rename and remove them. The last answer is
 * kept in `shown`; `draw` merges a new one into it and renders the whole body again. Buttons name
 * their action in `data-act`, and the row's `data-id` leads back to the key in `shown`. Renaming
 * and removing both send their request through `change`.
 */
import { ago } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { PasskeyInfo, Passkeys } from '#common/records/passkeys';
import { hero } from '#components/hero';
import { passkeySupported } from '#core/account/passkeys';
import { api } from '#core/api';
import { untilAnswered } from '#core/net/untilanswered';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { $, each, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { row } from '#kit/rows';
import { addPasskey, passkeys } from './sign';
import './passkeys.css';

const WHAT =
  'Входите без пароля — отпечатком пальца, лицом или PIN-кодом телефона. Ключ хранится на устройстве, его нельзя подсмотреть или выманить фишингом.';

/**
 * Chosen when the page runs from an `app:` or `file:` address; elsewhere without support NOT_HERE
 * is shown.
 */
const IN_WRAPPER =
  'В программе для компьютера ключи доступа недоступны. Создайте ключ в приложении на телефоне или на сайте — а на компьютере входите по QR-коду.';
const NOT_HERE = 'Это устройство или браузер не поддерживает ключи доступа. Нужен защищённый адрес (https) и современный браузер.';

/**
 * Facts that don't apply are falsy and get filtered out: a key that was never used and isn't
 * synchronised shows just its creation date.
 */
function keyRow({ id, name, created_at, last_used, backed_up }: PasskeyInfo): Html {
  const facts = [`Создан ${ago(created_at)}`, last_used && `вход ${ago(last_used)}`, backed_up && 'синхронизируется'];
  return html`
    <div class="item" data-id="${id}">
      <span class="tile">${icon('key', 19)}</span>
      <span class="grow">${name || 'Ключ доступа'}<small>${facts.filter(Boolean).join(' · ')}</small></span>
      <button type="button" class="icon-btn" data-act="rename" aria-label="Переименовать ключ ${name}">${icon('edit', 18)}</button>
      <button type="button" class="icon-btn pk-end" data-act="remove" aria-label="Удалить ключ ${name}">${icon('trash', 18)}</button>
    </div>`;
}

/**
 * With no keys, the heading disappears together with the list. Without `rp_id`, as before the
 * first answer, the page's own host name is shown as the domain.
 */
const body = ({ list, rp_id }: Passkeys): Html => html`
  ${hero('key', 'cyan', WHAT)}
  ${!!list.length && html`<h2 class="section">Ваши ключи</h2><div class="list">${each(list, keyRow)}</div>`}
  ${
    passkeySupported()
      ? html`<div class="list pk-new">${row('add', 'Создать ключ доступа', { icon: 'plus', tint: 'green', sub: 'На этом устройстве или в менеджере паролей' })}</div>`
      : html`<p class="note">${/^(?:app|file):$/.test(location.protocol) ? IN_WRAPPER : NOT_HERE}</p>`
  }
  <p class="note">Ключ привязан к домену <b>${rp_id || location.hostname}</b>. Пароль продолжит работать — ключ просто удобнее и безопаснее.</p>`;

/**
 * Resolves after the first load has ended, in success or in an error that was shown; the page
 * itself is visible long before.
 */
export async function passkeysPage(): Promise<void> {
  const { el, signal } = page({ title: 'Ключи доступа', body: html`<div class="page-body"></div>` });
  const box = $('.page-body', el)!;
  let shown: Passkeys = { list: [] };
  const draw = (answer: Passkeys | null) => {
    // Null comes from addPasskey when nothing was added. An aborted signal means the page is gone
    // and there is nothing left to draw on.
    if (!answer || signal.aborted) return;
    // Merged, so that `rp_id` survives an answer that doesn't contain it; the list is replaced as
    // a whole.
    shown = { ...shown, ...answer };
    fill(box, body(shown));
  };
  // Gives undefined when the row's key is no longer in the list; both callers then do nothing.
  const keyAt = (button: HTMLElement) => shown.list.find(({ id }) => id === button.closest<HTMLElement>('[data-id]')?.dataset.id);
  // Encoded because a character such as a slash in the id would change the path.
  const pathOf = ({ id }: PasskeyInfo) => `/api/passkeys/${encodeURIComponent(id)}`;

  /** Each answer contains all passkeys, so the requests run one after another: an older answer must not replace a newer one. */
  const change = (button: HTMLElement, ask: () => Promise<Passkeys>) =>
    busy(button, () => inTurn('passkeys', async () => draw(await ask())));

  onActs(box, {
    add: (button) => busy(button, async () => draw(await addPasskey())),
    rename: async (button) => {
      // Looked up before the dialog opens, because a redraw in the meantime may take the button
      // out of its row.
      const key = keyAt(button);
      const name = key && (await promptDlg('Название ключа', key.name, 'Например, «Мой телефон»', false, LENGTHS.passkey));
      // Only a text that differs from the current name is sent. A closed dialog gives no text, so
      // it sends nothing.
      if (key && typeof name === 'string' && name !== key.name)
        await change(button, () => api.patch(pathOf(key), { name }, { as: passkeys }));
    },
    remove: async (button) => {
      const key = keyAt(button);
      const text = 'Войти с ним больше не получится. Сам ключ на устройстве можно удалить в настройках менеджера паролей.';
      // The button becomes busy only after the confirmation, so saying no leaves it as it was.
      if (key && (await confirmDlg('Удалить ключ доступа?', text, 'Удалить', true)))
        await change(button, () => api.del(pathOf(key), undefined, { as: passkeys }));
    },
  });
  // The explanation shows before the list has loaded, also offline.
  draw(shown);
  await untilAnswered(() => api.get('/api/passkeys', { as: passkeys, signal }), signal).then(draw, showError);
}
