/*
 * Leads the user through an import on one page: instructions, upload, analysis by the service,
 * preview and result. Each step replaces the content and the buttons through one function, while
 * the variables of the open page carry the analysis, the plan and the chat from step to step. A
 * failed upload or analysis leads back to the start, a failed import to the preview, because the
 * file has been read by then. The warning before leaving is switched on and off along the way.
 */
import { LARGEST_FILE } from '#common/limits';
import type { ExportAnalysis, ExportChoice, ImportAnswer } from '#common/records/importer';
import type { Chat, UploadResult } from '#common/types';
import { ApiError, api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { upload } from '#core/net/upload';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { pickFiles } from '#kit/files';
import { $, fill, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { page } from '#kit/pages';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { watchUnsaved } from '#kit/unsaved';
import { openChat } from '#screens';
import { intro, introFoot } from './intro';
import { bindPreview, isComplete, type Plan, planFor, preview, previewFoot } from './preview';
import { files, messages } from './words';
import './importer.css';

/** From this size on (bytes), the page asks before an uploaded file is discarded. */
const COSTLY = 5 * 1024 * 1024;
const SHOWN_CHATS = 60;
const KINDS = '.zip,.json,.txt,application/zip,application/json,text/plain';

/**
 * `part` runs from 0 to 1. It is compared with undefined because 0 must already draw an empty bar.
 */
const waiting = (text: string, part?: number): Html => html`
  <div class="empty import-wait" role="status">
    <span class="spin"></span><h3 aria-level="2">${text}</h3>
    ${part !== undefined && html`<div class="progress" style="--p:${part}"></div><span data-percent>${Math.round(part * 100)}%</span>`}
  </div>`;

const CHAT_ICONS: Record<string, IconName> = { personal_chat: 'user', saved_messages: 'bookmark' };

const result = ({ pending, imported, media }: ImportAnswer, { peer }: Plan): Html =>
  pending
    ? html`<div class="empty">${icon('send', 48)}<h3 aria-level="2">Запрос отправлен</h3>
        <p>${peer?.name} получит запрос в вашем личном чате. Как только он подтвердит — ${messages(imported)} появятся у вас обоих.</p></div>`
    : html`<div class="empty">${icon('check', 48)}<h3 aria-level="2">Готово!</h3><p>Импортировано ${messages(imported)}${media > 0 && `, ${files(media)}`}.</p>
        <p class="note">Пригласите собеседников в группу, чтобы они тоже видели историю.</p></div>`;

const resultFoot = html`
  <button type="button" class="btn primary wide" data-act="chat">Открыть чат</button>
  <button type="button" class="btn ghost wide" data-act="again">Импортировать ещё</button>`;

/** Imports chats from another messenger: the service reads the exported file, and the user assigns the authors. */
export function openImport(): void {
  const { el, signal, close } = page({
    title: 'Импорт чатов',
    body: html`<div class="page-body" tabindex="0" role="region" aria-label="Импорт"></div><div class="sheet-foot import-foot"></div>`,
    // `sent` is created below, since it needs the page's signal. The arrow function reads it only
    // when the user wants to leave.
    mayLeave: () => sent.mayLeave(),
  });
  const sent = watchUnsaved({ question: ['Прервать импорт?', 'Файл придётся загрузить ещё раз.', 'Прервать'], signal });
  const [body, foot] = [$('.page-body', el)!, $('.sheet-foot', el)!];
  // Filled in step by step: `found` before the preview, `plan` and `answers` while it is built,
  // `chat` before the result appears. The buttons that use them are drawn only in those steps.
  let found: ExportAnalysis;
  let plan: Plan;
  let answers: ReturnType<typeof bindPreview>;
  let chat: Chat;
  let costly = false;

  // Without buttons the foot is emptied and hidden, so a waiting step offers nothing to press
  // there.
  const show = (content: Html, buttons?: Html) => {
    fill(body, content);
    fill(foot, buttons ?? html``);
    foot.hidden = !buttons;
    body.scrollTop = 0;
  };
  const begin = () => {
    sent.note(false);
    show(intro(), introFoot);
  };

  // Makes a new plan on each call, so after a failed import the choices start again from the
  // file's own data. The listeners can be bound only after `show`, because they look for elements
  // of the preview.
  const review = () => {
    sent.note(costly);
    plan = planFor(found);
    show(preview(found, plan), previewFoot(plan));
    answers = bindPreview(body, foot, found, plan);
  };

  const send = (file: File): Promise<UploadResult> => {
    // Kept beyond the upload, because the preview needs it to set the warning again. A file of 6
    // MB sets it, one of 1 MB doesn't.
    costly = file.size > COSTLY;
    sent.note(costly);
    show(waiting('Загрузка файла…', 0));
    // Changes the bar in place instead of drawing the step again. The elements are looked up each
    // time and may be gone.
    const onProgress = (part: number) => {
      $('.progress', body)?.style.setProperty('--p', String(part));
      const percent = $('[data-percent]', body);
      if (percent) percent.textContent = `${Math.round(part * 100)}%`;
    };
    return upload(file, file.name, onProgress, signal);
  };

  /** Resolves with null when the file has several chats and the user chooses none. */
  const analyse = async (url: string, name: string, chat_index?: number): Promise<ExportAnalysis | null> => {
    show(waiting('Читаем переписку…'));
    const { timeZone: zone } = Intl.DateTimeFormat().resolvedOptions();
    const wanted = { url, name, chat_index, zone };
    const answer = await api.post<ExportAnalysis | ExportChoice>('/api/import/parse', wanted, { signal, held: true });
    // The service answers either with the analysis or, for a file with several chats, with a list
    // to choose from.
    if (!('choose' in answer)) return answer;
    if (signal.aborted) return null;
    // `value` is the index given by the service, not the position in this list. `hasOwn` keeps a
    // type such as "constructor" from finding an inherited property.
    const list = answer.choose.slice(0, SHOWN_CHATS).map(({ index, name, count, type }) => ({
      label: name,
      sub: messages(count),
      icon: Object.hasOwn(CHAT_ICONS, type) ? CHAT_ICONS[type] : ('group' as const),
      value: index,
    }));
    const index = await actionSheet<number>(list, 'Какой чат импортировать?');
    // Index 0 is a valid choice, so only null counts as none. The same uploaded file is then read
    // again for the chosen chat, without another upload.
    return index === null ? null : analyse(url, name, index);
  };

  const pick = async () => {
    const [file] = await pickFiles(KINDS);
    if (!file || signal.aborted) return;
    // Checked before the upload, so a file that is too large costs no traffic and the start screen
    // stays.
    if (file.size > LARGEST_FILE.history)
      return void toast('Файл больше 200 МБ. Экспортируйте чат без видео или разбейте экспорт на части.');
    try {
      const { url } = await send(file);
      const read = await analyse(url, file.name);
      if (!read) return begin();
      found = read;
      review();
    } catch (error) {
      // Closing the page aborts the requests, and that is no error to report.
      if (signal.aborted) return;
      showError(error);
      begin();
    }
  };

  const run = async () => {
    if (!(await isComplete(plan)) || signal.aborted) return;
    const { to, me, title, peer, peerKey } = plan;
    // Taken from the plan before the form is replaced. The set becomes an array because JSON would
    // turn a set into an empty object. `isComplete` has refused a private chat without a person,
    // so `peer` is set here.
    const wanted = {
      token: found.token,
      me: [...me],
      title: title.trim(),
      ...(to === 'contact' && { peer_id: peer!.id, peer_key: peerKey }),
    };
    // Leaving needs no question from here on: the request below isn't tied to the page's signal,
    // and its result is reported even after closing.
    sent.note(false);
    show(waiting(to === 'contact' ? 'Готовим историю и отправляем запрос…' : `Импортируем ${messages(found.count)}…`));
    try {
      const go = (twice?: boolean) => api.post<ImportAnswer>('/api/import/run', { ...wanted, twice }, { once: true, held: true });
      // An error marked `twice` becomes a question with the service's own message. If the user
      // agrees, the same request is repeated with the flag; if not, the error goes on to the
      // handler below.
      const answer = await go().catch(async (error) => {
        const isThere = error instanceof ApiError && error.data?.twice;
        if (!isThere || !(await confirmDlg('Перенести ещё раз?', error.message, 'Перенести'))) throw error;
        return go(true);
      });
      chat = upsertChat(answer.chat);
      haptic(25);
      // The page was closed meanwhile, so a toast shows the result.
      if (signal.aborted) toast(answer.pending ? 'Запрос отправлен' : `Импортировано ${messages(answer.imported)}`);
      else show(result(answer, plan), resultFoot);
    } catch (error) {
      showError(error);
      // The analysis and its token are still there, so the user can try again without uploading
      // the file.
      if (!signal.aborted) review();
    }
  };

  onActs(el, {
    pick,
    again: begin,
    // `answers` is read at the time of the click, since each new preview replaces it.
    peer: () => answers.peer(),
    mine: ({ dataset }) => answers.mine(dataset.id!),
    other: ({ dataset }) => answers.other(dataset.id!),
    run: (button) => busy(button, run),
    chat() {
      close();
      void openChat(chat.id);
    },
  });
  begin();
}
