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

/** Whether a right of administrators applies to the chat: nobody calls in a channel, and in a group everybody can write. */
const counts = ({ type, server }: Chat, key: string): boolean => {
  const { only } = ADMIN_RIGHTS[key as AdminRight] ?? {};
  return only === 'server' ? !!server : !only || only === (type === 'channel' ? type : 'group');
};

interface AdminForm {
  chat: Chat;
  title: string;
  /** `about` stands beneath the name, `intro` above the field for the title, `label` in that field. */
  about: string;
  intro?: Html;
  label: string;
  /** The heading of the rights. */
  heading: string;
  rights: Record<string, string>;
  given: RightMap;
  /** The member isn't an administrator yet, so all fields are sent, not only changed ones. */
  isNew: boolean;
  /** The user's own rights. They can't give others. */
  own: RightMap;
  button: string;
  /** The button that takes the office away. */
  remove?: { label: string; act: Act };
  save(rank: { rights: RightMap; title?: string }): Promise<unknown>;
}

/** A sheet with the rights of an administrator. It stays open until `close`. */
export function adminForm(member: ChatMember, form: AdminForm): { close(): void } {
  const { chat, given, own, remove, isNew } = form;
  const rights = Object.fromEntries(Object.entries(form.rights).filter(([key]) => counts(chat, key)));
  // A new administrator gets no right that the user lacks. One who has such a right keeps it.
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
