import { ADMIN_RIGHTS, type AdminRight } from '#common/chats/rights';
import type { Chat, ChatMember, RightMap } from '#common/types';
import { type Act, onActs } from '#kit/actions';
import { bindForm } from '#kit/form';
import { $, $$, type Html, html } from '#kit/html';
import { checkRow, flip, row } from '#kit/rows';
import { touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import { rankForm } from './rankform';
import { lackNote } from './rightlists';

/** Whether a right of administrators means anything there: nobody calls in a channel, and in a group everybody writes. */
const counts = ({ type, server }: Chat, key: string): boolean => {
  const { only } = ADMIN_RIGHTS[key as AdminRight] ?? {};
  return only === 'server' ? !!server : !only || only === (type === 'channel' ? type : 'group');
};

interface AdminForm {
  chat: Chat;
  title: string;
  /** Beneath the name; what such administrators do; above the field for what they are called there. */
  about: string;
  intro?: Html;
  label: string;
  /** Above the rights, which come in their order with their words. */
  heading: string;
  rights: Record<string, string>;
  given: RightMap;
  /** They have no office there yet: all of it goes out, and not only what was changed. */
  isNew: boolean;
  /** What the user has: nothing else can be given. */
  own: RightMap;
  button: string;
  /** Takes them out of their office. */
  remove?: { label: string; act: Act };
  save(rank: { rights: RightMap; title?: string }): Promise<unknown>;
}

/** A sheet in which the user decides what an administrator may do. It stays until `close`. */
export function adminForm(member: ChatMember, form: AdminForm): { close(): void } {
  const { chat, given, own, remove, isNew } = form;
  const rights = Object.fromEntries(Object.entries(form.rights).filter(([key]) => counts(chat, key)));
  // What the user doesn't have, a new administrator doesn't get, and one who has it keeps it.
  const isGiven = (key: string) => !!given[key] && (!isNew || !!own[key]);
  const { el, close } = formSheet({
    title: form.title,
    full: true,
    body: html`
      <form class="form">
        ${rankForm(member, form.about, form.label, form.intro)}
        <h2 class="section">${form.heading}</h2>
        <div class="actions">${Object.entries(rights).map(([key, label]) => checkRow('flip', label, isGiven(key), { id: key, disabled: !own[key] }))}</div>
        ${Object.keys(rights).some((key) => !own[key]) && lackNote}
        ${remove && html`<div class="actions">${row('remove', remove.label, { icon: 'userX', danger: true })}</div>`}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">${form.button}</button>`,
  });
  onActs(el, { flip: (element) => void flip(element), ...(remove && { remove: remove.act }) });
  bindForm($<HTMLFormElement>('form', el)!, {
    button: $('.sheet-foot .btn', el),
    submit({ title }) {
      const all = Object.fromEntries($$('[data-act="flip"]', el).map((check) => [check.dataset.id, check.ariaChecked === 'true' ? 1 : 0]));
      return form.save(isNew ? { title, rights: all } : { ...touched(el, { title }), rights: touched(el, all) });
    },
  });
  return { close };
}
