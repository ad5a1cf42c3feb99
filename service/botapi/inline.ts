import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import type { Found } from '../bots/bot';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import type { BotCall } from './call';
import { keyboardFrom } from './keyboards';
import { tellBot } from './queue';
import { personOf } from './records';
import { wordsFrom } from './texts';
import { textOf } from './values';

/** Inline queries to people's bots. */

interface Findings {
  found: Found[];
  next?: string;
}

interface Question {
  bot: number;
  user: number;
  at: number;
  answer?: (findings: Findings) => void;
  findings?: Findings;
}

const questions = new Map<string, Question>();

/** A query without an answer after so many ms has no results. */
const PATIENCE = 5000;
/** Results can be chosen for so many ms. */
const KEPT = 10 * 60_000;
const MOST = 50;
/** The most characters in all results of a query. */
const LONGEST = 1 << 16;
/** For each person, the results of their last queries are kept. */
const QUESTIONS = 5;

/** Sends an inline query to a bot and waits for its results. Returns the query's id, which is needed to choose one. */
export function askMade(
  service: Service,
  bot: UserRow,
  user: UserRow,
  query: string,
  offset: string,
): { id: string; findings: Promise<Findings> } {
  const now = Date.now();
  for (const [id, { at }] of questions) {
    if (at > now - KEPT) break;
    questions.delete(id);
  }
  const own = [...questions].filter(([, question]) => question.user === user.id);
  for (const [old] of own.slice(0, 1 - QUESTIONS)) questions.delete(old);
  const id = secret(12);
  const findings = new Promise<Findings>((done) => {
    const timer = setTimeout(() => done({ found: [] }), PATIENCE);
    const answer = (given: Findings) => {
      clearTimeout(timer);
      done(given);
    };
    questions.set(id, { bot: bot.id, user: user.id, at: now, answer });
    tellBot(service, bot, { inline_query: { id, from: personOf(service, user), query, offset } });
  });
  return { id, findings };
}

/** The result that a person has chosen, if it was among those that they got. */
export function chosenFrom(id: string, user: UserRow, resultId: unknown): { bot: number; chosen: Found } | undefined {
  const question = questions.get(id);
  const chosen = question?.user === user.id ? question.findings?.found.find((one) => one.id === resultId) : undefined;
  return question && chosen && { bot: question.bot, chosen };
}

/** Reads a result from a bot: a text or an uploaded picture. */
function foundFrom(service: Service, value: unknown): Found {
  const sent = check.fields(value, 'Результат');
  const id = check.text(textOf(sent.id), 'id', 64, 1);
  const title = check.text(sent.title, 'Название', 200) || undefined;
  const description = check.text(sent.description, 'Описание', 300) || undefined;
  const reply_markup = keyboardFrom({ reply_markup: sent.reply_markup, buttons: sent.buttons });
  const file = sent.photo_file_id ?? sent.gif_file_id;
  if (file) {
    const { url } = uploaded(service, file);
    const type = sent.gif_file_id ? 'gif' : 'image';
    return {
      id,
      type,
      title,
      description,
      preview: url,
      message: { type, text: wordsFrom(sent, 'caption'), media: { url }, reply_markup },
    };
  }
  const content = (sent.input_message_content ?? sent) as Body;
  const text = wordsFrom(content, 'message_text' in content ? 'message_text' : 'text') || refuse(400, 'Результату нужен текст');
  return { id, type: 'article', title: title ?? text.slice(0, 60), description, message: { type: 'text', text, reply_markup } };
}

export function answerInline({ service, bot, params }: BotCall): void {
  const question = questions.get(textOf(params.inline_query_id));
  if (question?.bot !== bot.id || !question.answer) refuse(400, 'На этот запрос уже ответили, или он был слишком давно');
  const found = check.list(params.results, 'Результаты', MOST).map((one) => foundFrom(service, one));
  if (JSON.stringify(found).length > LONGEST) refuse(413, 'Результаты слишком длинные: вместе до 65 000 знаков');
  question.findings = { found, next: check.text(params.next_offset, 'next_offset', 64) || undefined };
  question.answer(question.findings);
  question.answer = undefined;
}
