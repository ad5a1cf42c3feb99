/*
 * Draws the preview of an import and keeps the user's choices in a plan. The plan is first guessed
 * from the analysis, then changed by the actions and listeners, which draw the dependent part and
 * the foot again from it. The plan is therefore the only source for what is shown, and the page
 * reads the same object when it sends the request. Before that, a last check stops an incomplete
 * plan or asks for a confirmation.
 */
import { fullDate, pluralForm } from '#common/format';
import { LENGTHS } from '#common/limits';
import { fmt } from '#common/money';
import type { ExportAnalysis, ExportAuthor } from '#common/records/importer';
import type { User } from '#common/types';
import { pickUsers } from '#components/pickers';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { confirmDlg } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { choiceRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { files, messages, sourceName } from './words';

/** The user's choices for an import. */
export interface Plan {
  /**
   * A group ignores `peer` and `peerKey` but doesn't clear them, so they are back when the user
   * returns to the private chat.
   */
  to: 'contact' | 'group';
  /** The authors in the file that are the user. */
  me: Set<string>;
  /** The author that is the other person, and that person's account. */
  peerKey: string | null;
  /**
   * Null until the user picks somebody; the file itself names no account.
   */
  peer: User | null;
  /**
   * Also sent for a private chat, where no field for it is shown.
   */
  title: string;
}

/**
 * Up to two authors suggest a private chat, three or more a group. The limit for the title
 * includes the prefix, so a long title loses its end.
 */
export function planFor({ authors, title }: ExportAnalysis): Plan {
  const me = authors.filter((author) => author.me);
  // The other person is known only if exactly one of two authors is the user. With both or neither
  // marked, it would be a guess, so nobody is preselected.
  const other = authors.length === 2 && me.length === 1 ? authors.find((author) => !author.me) : undefined;
  return {
    to: authors.length <= 2 ? 'contact' : 'group',
    me: new Set(me.map(({ key }) => key)),
    peerKey: other?.key ?? null,
    peer: null,
    title: `Импорт: ${title}`.slice(0, LENGTHS.title),
  };
}

const figure = (n: number, word: string): Html => html`<span><b>${fmt(n)}</b><small>${word}</small></span>`;

function summary(found: ExportAnalysis): Html {
  const { source, title, count, media, missing, authors, too_many, media_in_archive } = found;
  // The advice to choose a ZIP archive is left out when the archive has media already. The note is
  // drawn only if something is missing.
  const lost = `⚠️ Нет в экспорте: ${files(missing)}${media_in_archive ? '.' : ' — выберите ZIP-архив вместе с папками photos, video_files и т. д.'} Вместо них будет пометка.`;
  return html`
    <div class="card import-found">
      <div class="line">
        <span class="tile ${source === 'telegram' ? 'blue' : 'green'}">${icon(source === 'telegram' ? 'send' : 'phone')}</span>
        <span class="grow"><b>${title}</b><small>${sourceName(source)} · ${messages(count)}</small><small>${fullDate(found.first_date)} — ${fullDate(found.last_date)}</small></span>
      </div>
      <div class="import-figures">${figure(count, pluralForm(count, 'сообщение', 'сообщения', 'сообщений'))}${figure(media, pluralForm(media, 'файл', 'файла', 'файлов'))}${figure(
        authors.length,
        pluralForm(authors.length, 'автор', 'автора', 'авторов'),
      )}</div>
    </div>
    ${missing > 0 && html`<p class="note">${lost}</p>`}
    ${too_many && html`<p class="note">Будут импортированы последние 200&nbsp;000 сообщений.</p>`}`;
}

const places = ({ to }: Plan): Html => html`
  <h2 class="section">Куда перенести</h2>
  <div class="list" role="radiogroup" aria-label="Куда перенести">
    ${choiceRow('contact', 'В личный чат', to === 'contact', { icon: 'user', tint: 'blue', sub: 'Собеседник подтвердит — и история появится у вас обоих' })}
    ${choiceRow('group', 'В новую группу', to === 'group', { icon: 'group', tint: 'violet', sub: 'Для групповых чатов: пригласите участников потом' })}
  </div>`;

/**
 * The same button serves before and after the choice, so a person can be replaced by pressing it
 * again.
 */
const peerRow = ({ peer }: Plan, source: string): Html => html`
  <div class="list import-peer"><button type="button" class="item" data-act="peer">
    ${peer ? avatar(peer, 40) : html`<span class="tile">${icon('addUser', 20)}</span>`}
    <span class="grow"><span class="name">${peer?.name ?? 'Выбрать собеседника'}</span><small>${peer ? 'Ему придёт запрос на перенос истории' : `С кем была эта переписка в ${sourceName(source)}`}</small></span>
    ${icon('chevron', 20)}
  </button></div>`;

function authorRow({ to, me, peerKey }: Plan, { key, name, count }: ExportAuthor): Html {
  // Destructuring takes a whole code point, so an emoji isn't cut in half. The colour follows from
  // it: "М" is 1052, and 1052 % 8 gives 4. An empty name falls back to "?", which is 63 and gives
  // 7.
  const [first = '?'] = name;
  const chip = (act: string, label: string, on: boolean) =>
    html`<button type="button" class="${on ? 'chip active' : 'chip'}" data-act="${act}" data-id="${key}" aria-pressed="${on}">${label}</button>`;
  return html`<div class="item import-author">
    ${avatar({ name: first.toUpperCase(), color: (first.codePointAt(0) ?? 0) % 8 }, 40)}
    <span class="grow"><span class="name">${name}</span><small>${messages(count)}</small>
      <span class="chips">${chip('mine', 'Это я', me.has(key))}${to === 'contact' && chip('other', 'Собеседник', key === peerKey)}</span></span>
  </div>`;
}

/** The part of the form that depends on where the messages go. */
const people = (plan: Plan, { source, authors }: ExportAnalysis): Html => html`
  ${
    plan.to === 'contact'
      ? peerRow(plan, source)
      : html`<h2 class="section">Название группы</h2>${field('title', 'Название', { value: plan.title, max: LENGTHS.title })}`
  }
  <h2 class="section">Кто есть кто</h2>
  <div class="${authors.length > 50 ? 'list long' : 'list'}">${authors.map((author) => authorRow(plan, author))}</div>
  <p class="note">${
    plan.to === 'contact'
      ? 'Ваши сообщения будут от вашего имени, сообщения собеседника — от его имени. Остальные (если есть) — с исходными именами.'
      : 'Ваши сообщения появятся от вашего имени, остальные — с исходными именами и пометкой «импорт».'
  }</p>
  <button type="button" class="btn wide" data-act="again">Выбрать другой файл</button>`;

/**
 * The wrapper around the people marks the part that is drawn again after a choice; its class is
 * also used to find it.
 */
export const preview = (found: ExportAnalysis, plan: Plan): Html =>
  html`${summary(found)}${places(plan)}<div class="import-people">${people(plan, found)}</div>`;

/**
 * Separate from the preview because it goes into the page's foot, and drawn again because its
 * label depends on the target.
 */
export const previewFoot = ({ to }: Plan): Html => html`
  <button type="button" class="btn primary wide" data-act="run">${to === 'contact' ? html`${icon('send')}Отправить запрос` : html`${icon('import')}Импортировать`}</button>`;

/** Adds the listeners of the preview, and returns its actions. */
export function bindPreview(body: HTMLElement, foot: HTMLElement, found: ExportAnalysis, plan: Plan) {
  // Summary and target choice stay as they are. The foot is included because its button changes
  // between a request and an import.
  const draw = () => {
    redraw($('.import-people', body)!, people(plan, found));
    redraw(foot, previewFoot(plan));
  };
  choices($('[role="radiogroup"]', body)!, (to) => {
    plan.to = to as Plan['to'];
    draw();
  });
  // A property instead of `addEventListener`: the body outlives the preview, and a new preview
  // replaces the handler of the old plan. Typing changes only the plan and draws nothing, but a
  // later redraw takes the title from there.
  body.oninput = ({ target }) => {
    if (target instanceof HTMLInputElement && target.name === 'title') plan.title = target.value;
  };
  return {
    async peer() {
      // The user can't be the other person. A closed picker leaves the earlier choice in place.
      const [user] = (await pickUsers({ title: 'С кем была переписка?', multiple: false, exclude: [state.me!.id] })) ?? [];
      if (!user) return;
      plan.peer = user;
      // The page may have been closed or have moved to another step while the picker was open, and
      // then there is nothing to draw.
      if (body.isConnected && $('.import-people', body)) draw();
    },
    mine(key: string) {
      haptic(8);
      // `delete` returns false if the key wasn't there, so one call both removes the mark and
      // tells whether to add it. An author marked as the user stops being the other person.
      if (!plan.me.delete(key)) {
        plan.me.add(key);
        if (plan.peerKey === key) plan.peerKey = null;
      }
      draw();
    },
    other(key: string) {
      haptic(8);
      // There is at most one other person: a new key replaces the old one, and the same key again
      // clears it. Removing the key from `me` keeps the two roles apart.
      plan.peerKey = plan.peerKey === key ? null : key;
      plan.me.delete(key);
      draw();
    },
  };
}

/** Whether the form is complete, or the user confirms to go on without the missing choice. */
export async function isComplete({ to, peer, me, peerKey }: Plan): Promise<boolean> {
  // A group needs no other person. If no author is the user, going on takes a confirmation.
  if (to === 'group') {
    return me.size > 0 || !!(await confirmDlg('Не выбрано, кто вы', 'Все сообщения будут показаны как чужие. Продолжить?', 'Продолжить'));
  }
  // The account and the user's own messages are required for a private chat. The first one lacking
  // is named in a toast, and the import doesn't start.
  const lacks = !peer ? 'Выберите собеседника' : !me.size && 'Отметьте, какие сообщения ваши («Это я»)';
  if (lacks) {
    toast(lacks);
    return false;
  }
  const without = 'Его сообщения будут с исходным именем, а не от его аккаунта. Продолжить?';
  // An unmarked author is allowed after a question, since their messages can keep the name from
  // the file.
  return !!peerKey || !!(await confirmDlg('Не отмечен собеседник', without, 'Продолжить'));
}
