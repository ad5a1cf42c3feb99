/*
 * Builds the staff tab in which reports from users are decided. Loaded records pass through
 * `read`, `card` turns each one into HTML, and clicks on a card come back to the `acts` given to
 * `requests`. The ticked measures live outside the HTML, in a map by report id, so drawing,
 * ticking and applying work on the same set. `offered` chooses the measures that a report can get,
 * and the checkboxes, the first ticks and the sent decision all depend on it.
 */
import { ago } from '#common/format';
import { labelOf, namesOf } from '#common/messages/kinds';
import { own } from '#common/own';
import type { AbuseReport, ReportSnapshot } from '#common/records/admin';
import type { FileMedia, MessageType, StickerMedia, StoredFile } from '#common/types';
import { mediaUrl } from '#core/address';
import { all, checkUser, type Fields, flag, number, object, PERSON, record, text, word } from '#core/records';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { isFilm, loopEl } from '#media/loop';
import { stickerHtml } from '#media/sticker';
import { openViewer } from '#screens';
import { type Requests, requests, toned } from '../requests';
import type { StaffTab, Tab } from '../tab';

type Target = NonNullable<AbuseReport['target']>;
const read = all(
  record<AbuseReport>(
    {
      id: number,
      kind: word,
      reason_text: text,
      comment: text,
      reports_on_target: number,
      reporter: checkUser,
      chat_id: number,
      snapshot: object,
      status: word,
      action: text,
      created_at: number,
      target: record<Target>({ ...(PERSON as Fields<Target>), banned: flag }, ['id'], { name: '' }),
    },
    ['id'],
    { reason_text: '', reports_on_target: 0, status: 'open', created_at: 0 },
  ),
);

const KINDS = { message: 'Сообщение', post: 'Пост', user: 'Пользователь', chat: 'Сообщество' };

/** The measures against a reported user. */
type Measure = 'delete' | 'warn' | 'mute' | 'ban';
/**
 * `on` ticks a measure from the start, and `fits` limits it to some reports. A measure without
 * `fits` is offered for every report. The order of the keys is the order of the checkboxes. A
 * reported post, for example, gets delete, warn and ban, with the first two ticked.
 */
const MEASURES: Record<Measure, { label: string; on?: boolean; fits?: (report: AbuseReport) => boolean }> = {
  delete: { label: 'Удалить', on: true, fits: ({ kind }) => kind === 'message' || kind === 'post' },
  warn: { label: 'Предупредить', on: true },
  mute: { label: 'Мут 24 ч', fits: ({ kind, chat_id }) => kind === 'message' && !!chat_id },
  ban: { label: 'Заблокировать' },
};
/**
 * The fallback to `true` is reached only when a measure has no `fits`: a `false` from `fits` isn't
 * nullish, so it stays and removes the measure.
 */
const offered = (report: AbuseReport): Measure[] =>
  (Object.keys(MEASURES) as Measure[]).filter((measure) => MEASURES[measure].fits?.(report) ?? true);

/** The reported pictures, without videos, sounds and other files. */
export function picturesOf({ snapshot }: Pick<AbuseReport, 'snapshot'>): StoredFile[] {
  // A report may come without a snapshot. The empty object then leads to an empty list.
  const { media, type } = snapshot ?? {};
  // In an album each file has its own type, and one without a type counts as an image. Files
  // without an address are dropped.
  if (Array.isArray(media)) return media.filter(({ type = 'image', url }) => url && type === 'image');
  // A single file gets its kind from the snapshot, not from itself.
  return (type === 'image' || type === 'gif') && media?.url ? [media] : [];
}

/**
 * An album is passed on without media, because the label and the names are taken from one file at
 * most.
 */
const messageOf = ({ type, media }: ReportSnapshot) => ({ type: type as MessageType, media: Array.isArray(media) ? undefined : media });

/** What a reported message says besides its text and its label, as the options of a poll. */
function linesOf(snapshot: ReportSnapshot): string[] {
  // Cuts the first word off the label and compares the rest with each name. The quote already
  // shows the label when there is no text, so a name equal to it would be a repetition.
  const message = messageOf(snapshot);
  const [, ...label] = labelOf(message).split(' ');
  return namesOf(message).filter((words) => words !== label.join(' '));
}

/** The reported media that aren't pictures, in a form that can be checked here. */
function othersOf({ snapshot }: AbuseReport): (Html | false | null | undefined)[] {
  // A sticker is drawn from its media as a whole, so it leaves before the file loop.
  const { media, type } = snapshot ?? {};
  if (type === 'sticker') return [stickerHtml(media as StickerMedia)];
  // Brings three cases to one list: no media becomes an empty list, a single file a list of one,
  // and an album stays as it is.
  return [media ?? []].flat().map((file) => {
    // The file's own type goes first, as in an album. Otherwise the type of the whole snapshot
    // applies.
    const kind = 'type' in file ? file.type : type;
    const url = file.url && mediaUrl(file.url);
    if (!url) return false;
    if (kind === 'video' || kind === 'videonote') return html`<video src="${url}" controls preload="metadata" aria-label="Видео"></video>`;
    if (kind === 'voice' || kind === 'audio') return html`<audio src="${url}" controls preload="metadata" aria-label="Запись"></audio>`;
    // Pictures also end here with `false`, since `quote` shows them itself through `picturesOf`.
    return kind === 'file' && html`<a href="${url}" target="_blank" rel="noopener" download>${(file as FileMedia).name || 'Файл'}</a>`;
  });
}

/**
 * A user or a community is quoted by name and description, anything else by its origin and text.
 * When the text is empty, the label of the message in brackets takes its place.
 */
function quote(report: AbuseReport): Html | false {
  const { kind, snapshot } = report;
  if (!snapshot) return false;
  const { name, username, bio, title, description, chat, from, imported, text, type } = snapshot;
  const about = kind === 'user' ? bio : description;
  // The position in this list becomes the `data-value` of each button. `look` calls `picturesOf`
  // again and opens that position, so both must use the same filter and order.
  const pictures = picturesOf(report);
  return html`
    <div class="adm-quote">${
      kind === 'user' || kind === 'chat'
        ? html`<b>${kind === 'user' ? name : title}</b>${kind === 'user' && ` @${username}`}${about && html`<br>${about}`}`
        : html`${chat && html`<small>${chat}</small>`}${from && html`<small>${imported ? 'Из импортированной истории, автор' : 'Переслано от'}: <b>${from}</b></small>`}${text || html`<i>[${type ? labelOf(messageOf(snapshot)) : 'медиа'}]</i>`}`
    }${linesOf(snapshot).map((line) => html`<br>— ${line}`)}${
      !!pictures.length &&
      html`<div>${pictures.map(
        (picture, at) =>
          html`<button type="button" data-act="look" data-value="${at}" aria-label="Открыть снимок">${loopEl(picture)}</button>`,
      )}</div>`
    }${othersOf(report)}</div>`;
}

/**
 * An open report gets checkboxes and two buttons. A decided one shows only the text of its action,
 * if there is one. A kind that isn't in `KINDS` is shown as it came, in capitals.
 */
function card(report: AbuseReport, ticked: ReadonlySet<Measure>): Html {
  const { kind, reason_text, created_at, target, reports_on_target, comment, reporter, status, action } = report;
  return html`
    <article class="card adm-req">
      <div class="adm-about"><span class="tag">${(own(KINDS, kind) ?? kind).toUpperCase()}</span>${toned('bad', reason_text)}<small>${ago(created_at)}</small></div>
      <div class="item">
        ${target && avatar(target, 36)}
        <span class="grow">
          <span class="line"><b class="name">${target?.name ?? '—'}</b>${target?.banned && html`<span>\u00A0· бан</span>`}</span>
          <small class="name">${target && `@${target.username} · `}жалоб на него: ${reports_on_target}</small>
        </span>
      </div>
      ${quote(report)}
      <p>${comment && html`Комментарий: ${comment}<br>`}${reporter && `Пожаловался: ${reporter.name} (@${reporter.username})`}</p>
      ${
        status === 'open'
          ? html`
            <div class="adm-steps">${offered(report).map(
              (measure) =>
                html`<label><input type="checkbox" class="check" data-act="tick" data-value="${measure}" ${ticked.has(measure) && html`checked`}>${MEASURES[measure].label}</label>`,
            )}</div>
            <div class="adm-acts">
              <button type="button" class="btn" data-act="reject">Отклонить</button>
              <button type="button" class="btn soft" data-act="apply">Применить</button>
            </div>`
          : action && toned(status === 'resolved' ? 'ok' : 'bad', action)
      }
    </article>`;
}

/** Reports of users, decided one by one. */
function reports(box: HTMLElement, tab: Tab): void {
  /** The chosen measures by report id. They are kept here because cards are redrawn while somebody decides. */
  const ticks = new Map<number, Set<Measure>>();
  // The first call for a report stores the starting set, and later calls return that same set.
  // `tick` can therefore change it in place, and the next drawing shows the change.
  const ticksOf = (report: AbuseReport): Set<Measure> => {
    // For a reported user, `offered` gives warn and ban, and only warn starts ticked.
    const known = ticks.get(report.id) ?? new Set(offered(report).filter((measure) => MEASURES[measure].on));
    ticks.set(report.id, known);
    return known;
  };

  const list: Requests<AbuseReport> = requests<AbuseReport>(box, tab, {
    path: '/api/admin/reports',
    read,
    statuses: [
      { value: 'open', label: 'Новые' },
      { value: 'resolved', label: 'Решённые' },
      { value: 'rejected', label: 'Отклонённые' },
    ],
    // Each drawing asks for the ticks again, so a redrawn card keeps what was chosen.
    card: (report) => card(report, ticksOf(report)),
    acts: {
      tick(report, box) {
        const measure = box.dataset.value as Measure;
        // The checkbox already has its new state here, so the set follows it and isn't toggled by
        // itself.
        if ((box as HTMLInputElement).checked) ticksOf(report).add(measure);
        else ticksOf(report).delete(measure);
      },
      // The viewer needs each picture's type, since a reported picture can be a film by `isFilm`.
      look: (report, { dataset }) =>
        openViewer(
          picturesOf(report).map((picture) => ({ url: picture.url, type: isFilm(picture) ? 'video' : 'image' })),
          Number(dataset.value),
        ),
      apply(report, button) {
        const ticked = ticksOf(report);
        // Each measure is sent with its state, also when it isn't ticked. `delete` is `undefined`
        // where it isn't offered, as for a user. With delete and mute ticked for a group message,
        // this gives `delete: true`, `warn: false`, `mute_minutes: 1440` (the 24 hours of the
        // label) and `ban: false`.
        const decision = {
          action: 'resolve',
          delete: offered(report).includes('delete') ? ticked.has('delete') : undefined,
          warn: ticked.has('warn'),
          mute_minutes: ticked.has('mute') ? 1440 : 0,
          ban: ticked.has('ban'),
        };
        // Both a missing and an empty `done` end in "без действий", because joining an empty list
        // gives an empty string.
        return list.decide<{ done?: string[] }>(report, button, decision, ({ done }) => `Готово: ${done?.join(', ') || 'без действий'}`);
      },
      reject: (report, button) => list.decide(report, button, { action: 'reject' }, 'Жалоба отклонена'),
    },
    empty: ['flag', 'Жалоб нет', 'Здесь появятся жалобы пользователей на сообщения, посты и аккаунты'],
  });
}

export default {
  key: 'rep',
  title: 'Жалобы',
  icon: 'flag',
  sub: 'Жалобы на сообщения, посты и пользователей',
  place: ['Модерация', 1],
  duty: 'reports',
  waits: 'reports',
  news: 'report',
  draw: reports,
} satisfies StaffTab;
