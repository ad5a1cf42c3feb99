/*
 * Holds the newcomer back at a server's rules until they accept them, and shows the same rules
 * later in a sheet. The button starts disabled and agree ties it to the checkbox; accept then
 * posts the consent and reloads the server, so the new record decides what is drawn next.
 */
import { quoted } from '#common/format';
import { mediaUrl } from '#core/address';
import { api } from '#core/api';
import { busy } from '#kit/actions';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { ServerBase } from '../base';
import type { ServerView } from './view';

/**
 * The rules that the user has to accept before they see the channels. `data-keep` keeps the ticked box through redraws
 * while the rules are the same.
 */
export function gate({ chat, data }: ServerBase): Html {
  const { welcome, text, image } = data?.rules ?? {};
  return html`
    <div class="srv-gate" data-keep="${JSON.stringify([chat.title, welcome, text, image])}">
      ${image ? html`<img src="${mediaUrl(image)}" alt="">` : html`<span class="tile orange">${icon('shield', 36)}</span>`}
      <h2>Добро пожаловать на ${quoted(chat.title)}!</h2>
      ${welcome && html`<p class="srv-rules">${welcome}</p>`}
      <div class="card"><b>${icon('flag', 20)}Правила сервера</b><div class="srv-rules">${text}</div></div>
      <label><input type="checkbox" class="check">Я прочитал(а) правила и согласен(на) их соблюдать</label>
      <button class="btn primary wide" data-act="accept" disabled>Принять и войти</button>
      <p class="note">Каналы откроются сразу после принятия правил</p>
    </div>`;
}

/** Enables the button when the box is ticked. */
export function agree({ target }: Event): void {
  const button = $<HTMLButtonElement>('.btn', (target as Element).closest('.srv-gate')!);
  // A button marked `busy` is left alone, so that toggling the box during the request can't enable
  // it for a second one.
  if (button && !button.classList.contains('busy')) button.disabled = !(target as HTMLInputElement).checked;
}

export async function accept(server: ServerView, button: HTMLElement): Promise<void> {
  // Taken before the first await, so that it can tell whether the user went elsewhere while the
  // request ran.
  const wanted = stillWanted();
  await busy(button, async () => {
    await api.post(`/api/servers/${server.chat.id}/rules/accept`, {});
    haptic(30);
    toast('Добро пожаловать! 🎉');
    // Set ahead of the reload, whose answer may then open a channel by itself. That happens only
    // where the server lies beside the conversations.
    if (server.side) server.mayOpen = wanted;
    await server.reload();
  });
}

export function showRules({ data }: ServerBase): void {
  // `void` discards what toast returns, which lets the guard leave a void function in one
  // statement.
  if (!data?.rules) return void toast('На сервере нет правил');
  const { welcome, text } = data.rules;
  sheet({
    title: 'Правила сервера',
    body: html`${welcome && html`<p class="srv-rules">${welcome}</p>`}<p class="srv-rules">${text || 'Правила не заполнены'}</p>`,
  });
}
