/*
 * Lets the user query a bot from the message field and send one of its results. Each input event
 * restarts a short timer; when it runs out, the question is read from the field again, requested,
 * and drawn into the list. `askInline` keeps the state in its closure: the pages received so far,
 * the pending timer, the bots that don't answer, and a guard that tells whether a request is still
 * the latest. A pick clears the field at once and gives the question back if sending fails.
 */
import type { InlineAnswer, InlineResult } from '#common/records/chat';
import { mediaUrl } from '#core/address';
import { ApiError, api } from '#core/api';
import { after, latest } from '#core/async';
import { inLine } from '#core/messages/outbox';
import { resender } from '#core/net/resend';
import { all, checkUser, record, text } from '#core/records';
import { onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { haptic } from '#kit/touch';
import { returnDraft } from '../composer/drafts';
import { setText } from '../composer/field';
import type { ChatView } from '../view';
import './typing.css';

/** "@weather_bot Moscow": a bot's name at the very beginning, and the query after it. */
export const QUESTION = /^@([a-z]\w{3,31}bot) (.*)$/is;

const result = record<InlineResult>({ id: text, type: text, thumb: text, title: text, description: text, preview: text }, ['id', 'type']);
const checkAnswer = record<InlineAnswer>({ bot: checkUser, results: all(result), placeholder: text, next_offset: text, query_id: text }, [
  'bot',
  'results',
  'query_id',
]);

const resend = resender();

/**
 * Milliseconds of rest after the last input. With no words after the bot's name, the shorter wait
 * applies.
 */
const WAIT = 450;
const WAIT_EMPTY = 150;

const head = (face: Html, name: string, about = '', end: Html | false = false): Html =>
  html`<header>${face}<span class="grow name">${name} <small>${about}</small></span>${end}</header>`;
const spinner = html`<span class="spin"></span>`;
const nobody = icon('bot', 18);

function shot({ id, type, thumb, title }: InlineResult): Html {
  const picture = thumb
    ? html`<img src="${mediaUrl(thumb)}" alt="" loading="lazy" decoding="async">`
    : icon(type === 'video' ? 'video' : 'image', 26);
  return html`<button data-act="pick" data-id="${id}" aria-label="${title || 'Отправить'}">${picture}${type === 'video' && html`<span class="m-play">${icon('play', 20)}</span>`}${type === 'gif' && html`<span class="m-chip">GIF</span>`}</button>`;
}

function article({ id, thumb, title = '', description, preview }: InlineResult): Html {
  const about = description || preview;
  // Without a thumbnail, the first letter of the title stands in, so "кот" shows "К"; without a
  // title it is "?".
  const picture = thumb
    ? html`<img src="${mediaUrl(thumb)}" alt="" loading="lazy" decoding="async">`
    : title.slice(0, 1).toUpperCase() || '?';
  return html`<button class="item" data-act="pick" data-id="${id}"><span class="thumb">${picture}</span><span class="grow"><b class="name">${title}</b>${about && html`<small class="name">${about}</small>`}</span></button>`;
}

/**
 * `asked` tells whether words were typed. The bot's placeholder shows just for an empty query
 * without results; after a real query, the same emptiness reads as nothing found. Visual results
 * come before articles, whatever their order in the answer.
 */
function resultsHtml({ bot, results, placeholder, next_offset }: InlineAnswer, asked: boolean): Html {
  const shots = results.filter(({ type }) => type !== 'article');
  const articles = results.filter(({ type }) => type === 'article');
  return html`${head(bot.avatar ? avatar(bot, 28) : nobody, bot.name, `@${bot.username}`)}
    ${!results.length && html`<p>${(!asked && placeholder) || 'Ничего не найдено'}</p>`}
    ${shots.length > 0 && html`<div class="type-shots">${shots.map(shot)}</div>`}${articles.map(article)}
    ${next_offset && html`<button class="btn ghost small wide" data-act="more">Показать ещё</button>`}`;
}

/** Shows a bot's results above the field while the user types a query, and sends the chosen one. */
export function askInline(view: ChatView, field: HTMLTextAreaElement, list: HTMLElement): void {
  const begin = latest();
  /** Usernames that are no bot, or a bot without inline results. */
  const silent = new Set<string>();
  // All pages of the current question merged, or null while there is nothing to pick from.
  let answer: InlineAnswer | null = null;
  let stop = () => {};

  const question = () => {
    const [, bot, words] = (!view.writing.editing && QUESTION.exec(field.value)) || [];
    return bot && !silent.has(bot.toLowerCase()) ? { bot, words } : null;
  };
  const close = () => {
    // Starting a new turn makes a request under way outdated, so its late answer can't open the
    // list again.
    begin();
    answer = null;
    list.hidden = true;
  };
  const show = (content: Html) => {
    list.classList.remove('busy');
    fill(list, content);
    list.hidden = false;
  };

  const ask = async (offset = '') => {
    const asked = question();
    if (!asked) return close();
    const { bot, words } = asked;
    // Taken before the request: a later `ask` or `close` turns `current()` false for this one.
    const current = begin();
    // The old results stay until the new ones arrive, so that the list doesn't jump with every letter.
    if (answer) list.classList.add('busy');
    else show(head(nobody, `@${bot}`, '', spinner));
    try {
      const query = new URLSearchParams({ bot, q: words, chat_id: String(view.id), ...(offset && { offset }) });
      const page = await api.get(`/api/inline?${query}`, { as: checkAnswer, signal: view.signal });
      if (!current()) return;
      // A further page adds its results to the earlier ones, while the other fields, such as
      // `query_id` and `next_offset`, come from the new page. Without an offset, the page replaces
      // everything.
      answer = offset && answer ? { ...page, results: [...answer.results, ...page.results] } : page;
      show(resultsHtml(answer, !!words.trim()));
    } catch (error) {
      if (!current() || view.signal.aborted) return;
      if (error instanceof ApiError && error.status === 404) {
        silent.add(bot.toLowerCase());
        return close();
      }
      show(html`${head(nobody, `@${bot}`)}<p>${error instanceof Error ? error.message : ''}</p>`);
    }
  };

  const pick = async (result_id: string) => {
    if (!answer) return;
    // Read before `close`, which sets `answer` to null; the typed text likewise has to be taken
    // before the field is emptied.
    const { query_id } = answer;
    const asked = field.value;
    const topic = view.topicId !== undefined && { topic_id: view.topicId };
    haptic(10);
    close();
    setText(view, '');
    try {
      const chosen = { query_id, result_id, chat_id: view.id, ...topic };
      const send = (key: string) => inLine(view.id, () => api.post('/api/inline/send', { ...chosen, key }, { once: true }));
      // Named by query and result: the `query_id` is different when the same query is asked again.
      await resend([view.id, asked, result_id], send);
    } catch (error) {
      showError(error);
      returnDraft(view, asked);
    }
  };

  onActs(list, {
    pick: ({ dataset }) => void pick(dataset.id!),
    more: () => void ask(answer?.next_offset),
  });
  const follow = () => {
    stop();
    // No timer is left at this point, so a text that stopped being a question closes the list at
    // once, without a wait.
    const asked = question();
    if (!asked) return close();
    stop = after(asked.words.trim() ? WAIT : WAIT_EMPTY, () => void ask(), view.signal);
  };
  field.addEventListener('input', follow);
  // The field may already hold a question, which no input event would announce.
  follow();
}
