/*
 * Builds the sheets for a new poll or quiz and for a new checklist. `compose` gets a `collect`
 * function that returns either the media to send or a sentence saying what is still needed.
 * `collect` reads the sheet and the text fields through constants that are assigned after it is
 * defined, so it must not run before `compose` has returned and `manyFields` has filled the box.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import type { NewChecklist, NewPoll } from '#common/types';
import { onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { flip, switchRow } from '#kit/rows';
import { compose } from '../sending/compose';
import type { ChatView } from '../view';
import { manyFields } from './manyfields';
import './polls.css';

/**
 * A switch that isn't found counts as off.
 */
const isOn = (dialog: HTMLElement, act: string): boolean => $(`[data-act="${act}"]`, dialog)?.ariaChecked === 'true';

/**
 * The first circle starts checked, which has to agree with `correct = 0` in `pollDialog`.
 */
const mark = (at: number): Html =>
  html`<button type="button" class="poll-mark" role="radio" aria-checked="${!at}" data-value="${at}" aria-label="Правильный ответ" title="Правильный ответ"><span class="check radio"></span></button>`;

export function pollDialog(view: ChatView): void {
  // The position of the marked field, with empty fields counted. `collect` turns it into an index
  // among the sent options.
  let correct = 0;
  const collect = (): NewPoll | string => {
    const value = (name: string): string => $<HTMLInputElement>(`[name="${name}"]`, el)!.value.trim();
    const texts = optionTexts();
    const options = texts.filter(Boolean);
    const question = value('question');
    const quiz = isOn(el, 'quiz');
    if (!question || options.length < 2) return 'Нужен вопрос и минимум 2 варианта';
    // The switch for several answers is hidden in a quiz but may still be on, so a quiz overrules
    // it.
    const poll = { question, options, anonymous: isOn(el, 'anonymous'), multiple: !quiz && isOn(el, 'multiple') };
    if (!quiz) return poll;
    // With the texts A, empty, B, empty, C, mark 3 is refused because its field is empty. Mark 4
    // has two filled fields before it and is sent as 2.
    if (!texts[correct]) return 'Отметьте правильный ответ кружком справа';
    // Empty fields aren't sent, so `correct` counts only the filled ones before it.
    return { ...poll, quiz, correct: texts.slice(0, correct).filter(Boolean).length, explanation: value('explanation') };
  };
  const el = compose(view, 'poll', {
    title: 'Новый опрос',
    send: 'Создать опрос',
    body: html`<div class="poll-new">${field('question', 'Вопрос', { max: LENGTHS.question })}
        <h2 class="section">Варианты</h2><div class="poll-options"></div>
        <div class="list">${switchRow('anonymous', 'Анонимный опрос', true)}${switchRow('multiple', 'Несколько ответов', false)}${switchRow(
          'quiz',
          'Викторина',
          false,
          { sub: 'Один правильный ответ — отметьте его кружком' },
        )}</div>
        <div class="poll-explain" hidden>${field('explanation', 'Пояснение (покажем после ответа)', { lines: true, max: LENGTHS.explanation })}</div></div>`,
    collect,
  });
  const options = $('.poll-options', el)!;
  const optionTexts = manyFields(options, {
    label: 'Вариант',
    more: 'Добавить вариант',
    first: 2,
    most: MOST_OF.answers,
    max: LENGTHS.answer,
    beside: mark,
  });
  choices(options, (value) => {
    correct = Number(value);
  });
  // Changes just the look of the sheet. The mark and the explanation stay when the quiz is
  // switched off, and `collect` then leaves them out.
  const become = (quiz: boolean) => {
    options.classList.toggle('quiz', quiz);
    $('.poll-explain', el)!.hidden = !quiz;
    $('[data-act="multiple"]', el)!.hidden = quiz;
    // The body has an `h2` of its own, so this relies on the title's `h2` coming first in the
    // sheet.
    el.ariaLabel = $('h2', el)!.textContent = quiz ? 'Новая викторина' : 'Новый опрос';
    $('.sheet-foot > .btn', el)!.textContent = quiz ? 'Создать викторину' : 'Создать опрос';
  };
  // `flip` gives back the new state of the row, which decides whether the sheet becomes a quiz.
  onActs(el, { anonymous: (row) => flip(row), multiple: (row) => flip(row), quiz: (row) => become(flip(row)) });
}

export function checklistDialog(view: ChatView): void {
  const collect = (): NewChecklist | string => {
    // Blank fields are dropped, so gaps between the items do no harm, and one filled field is
    // enough.
    const items = itemTexts().filter(Boolean);
    if (!items.length) return 'Добавьте хотя бы один пункт';
    const title = $<HTMLInputElement>('[name="title"]', el)!.value.trim() || 'Список дел';
    return { title, items, others_mark: isOn(el, 'mark'), others_add: isOn(el, 'add') };
  };
  const others = view.chat.type === 'private' ? 'Собеседник может' : 'Участники могут';
  const el = compose(view, 'checklist', {
    title: 'Новый чек-лист',
    send: 'Отправить чек-лист',
    body: html`<div class="poll-new">${field('title', 'Название списка', { max: LENGTHS.checklist })}
        <h2 class="section">Пункты</h2><div class="poll-options"></div>
        <div class="list">${switchRow('mark', 'Участники могут отмечать пункты', true)}${switchRow('add', `${others} добавлять пункты`, true)}</div></div>`,
    collect,
  });
  // Must follow `compose`, as the box for the fields is part of the sheet's body. The limits on
  // number and length are the ones that `addTask` and `checklistHtml` use for a list already sent.
  const itemTexts = manyFields($('.poll-options', el)!, {
    label: 'Пункт',
    more: 'Добавить пункт',
    first: 3,
    most: MOST_OF.items,
    max: LENGTHS.item,
  });
  onActs(el, { mark: (row) => flip(row), add: (row) => flip(row) });
}
