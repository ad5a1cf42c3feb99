/*
 * Opens a sheet for a server's welcome text, rules and picture, and saves what the user has
 * changed. The stored rules are fetched before the sheet opens, so a failed request opens nothing.
 * Text and switches live in the form, while the picture is kept in a variable, since it is chosen
 * and uploaded apart from it. `followChat` brings in other managers' changes through `takeOver`.
 * The submit gathers all this into one request, then closes the sheet and calls `onDone`.
 */
import { LENGTHS } from '#common/limits';
import type { ServerRules } from '#common/records/server';
import type { Chat } from '#common/types';
import { followChat } from '#components/followchat';
import { api } from '#core/api';
import { record, text } from '#core/records';
import { inTurn } from '#core/wishes';
import { onActs } from '#kit/actions';
import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { takeOver, touched, touchedIn } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import { choosePicture } from '../picture';

const USUAL = [
  '1. Уважайте друг друга',
  '2. Без спама и рекламы',
  '3. Никаких оскорблений и травли',
  '4. Контент 18+ запрещён',
  '5. Слушайте модераторов',
].join('\n');

/** Edits the welcome text and the rules that new members have to accept. */
export async function editRules({ id }: Chat, onDone?: () => void): Promise<void> {
  const path = `/api/servers/${id}/rules`;
  const load = () => api.get(path, { as: record<ServerRules>({ welcome: text, text, image: text }, ['welcome', 'text']) });
  const rules = await load();
  /** Stays empty, and isn't sent, until the user changes the picture. */
  let picture: Partial<Pick<ServerRules, 'image'>> = {};
  const { el, close, signal } = formSheet({
    title: 'Правила и приветствие',
    full: true,
    body: html`
      <form class="form">
        <div class="actions">
          ${switchRow('enabled', 'Показывать правила и приветствие', rules.enabled)}
          ${switchRow('require', 'Новичок сначала принимает правила', rules.require, { sub: 'Пока не нажмёт «Принять», не видит каналы и не может писать и заходить в голосовые' })}
        </div>
        ${field('welcome', 'Приветствие', { value: rules.welcome, max: LENGTHS.welcome, lines: true })}
        <div class="srv-text">${field('text', 'Правила (каждое с новой строки)', { value: rules.text || USUAL, max: LENGTHS.rules, lines: true })}</div>
        <div class="srv-picture">
          <button type="button" class="btn" data-act="picture">${icon('image', 20)}${rules.image ? 'Сменить картинку' : 'Картинка приветствия'}</button>
          ${rules.image && html`<button type="button" class="icon-btn" data-act="remove" title="Убрать картинку" aria-label="Убрать картинку">${icon('trash')}</button>`}
        </div>
        <p class="note">Уже вступившим участникам принимать правила не нужно — только новичкам.</p>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  // The switches keep their state in `aria-checked`, and a switch that isn't found counts as off.
  const isOn = (act: string): boolean => $(`[data-act="${act}"]`, el)?.ariaChecked === 'true';
  onActs(el, {
    enabled: (element) => void flip(element),
    require(element) {
      // Rules can't be accepted while they are hidden, so requiring them also turns on showing
      // them.
      if (flip(element) && !isOn('enabled')) flip($('[data-act="enabled"]', el)!);
    },
    async picture(button) {
      const url = await choosePicture(button, $('.sheet-foot > .btn', el)!, 'rules.jpg', signal);
      if (!url) return;
      picture = { image: url };
      toast('Картинка загружена');
    },
    remove() {
      // Null is a change that gets sent, unlike the missing key of an untouched picture.
      picture = { image: null };
      toast('Картинка будет убрана');
    },
  });
  const form = $<HTMLFormElement>('form', el)!;
  const follow = async () => {
    const now = await load();
    // The same fallback as when the form was built: without stored rules the field is to keep the
    // standard ones and not go empty.
    return { ...now, text: now.text || USUAL };
  };
  followChat(id, follow, (now) => takeOver(form, now), signal);
  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    // This `text` is the field's value and hides the imported reader of that name.
    async submit({ welcome, text }) {
      const changes = touched(form, { welcome, enabled: isOn('enabled'), require: isOn('require') });
      // Without stored rules, the field offers standard ones, which are saved even if the user hasn't touched them.
      const words = rules.text && !touchedIn(form)('text') ? {} : { text };
      // If the request fails, the lines below are skipped and the sheet stays open with what the
      // user has entered.
      await inTurn(path, () => api.post(path, { ...changes, ...words, ...picture }));
      toast('Сохранено');
      close();
      onDone?.();
    },
  });
}
