/*
 * Draws polls and checklists and passes votes, ticks and new tasks on to one shared module. That
 * module is reached through `polls`, by the bodies as well as by the actions and the dialogs, so
 * this code must not import it statically if it is to stay a separate chunk.
 */
import type { Message } from '#common/types';
import { lazy } from '#core/async';
import { html } from '#kit/html';
import type { Body } from '../bubbles/frame';
import { metaHtml } from '../bubbles/meta';
import type { Feature } from '../feature';
import { later } from '../list/later';

const polls = lazy(() => import('../polls'));

/**
 * Two stages: the outer function waits for the module, and the inner one is the body itself. The
 * inner one returns its markup without waiting, since `pollHtml` is already at hand.
 */
export const poll: Body<'poll'> = later(async () => {
  const { pollHtml } = await polls();
  return ({ view, message, own, sender, head }) => ({
    content: html`${sender}${head}${pollHtml(message)}${metaHtml(view, message, own)}`,
  });
});

/**
 * Same stages as the poll, but `checklistHtml` also takes the view.
 */
export const checklist: Body<'checklist'> = later(async () => {
  const { checklistHtml } = await polls();
  return ({ view, message, own, sender, head }) => ({
    content: html`${sender}${head}${checklistHtml(view, message)}${metaHtml(view, message, own)}`,
  });
});

/** Polls, quizzes and checklists. */
export const feature: Feature = {
  messageActs: {
    vote: async (view, message: Message<'poll'>, option) => (await polls()).vote(view, message, option),
    tick: async (view, message: Message<'checklist'>, item) => (await polls()).tick(view, message, item),
    addTask: async (view, message: Message<'checklist'>) => (await polls()).addTask(view, message),
  },
  attachMenu: [
    { key: 'poll', icon: 'poll', label: 'Опрос', run: async (view) => (await polls()).pollDialog(view) },
    { key: 'checklist', icon: 'tasks', label: 'Чек-лист', run: async (view) => (await polls()).checklistDialog(view) },
  ],
};
