/*
 * Shows a sheet with a topic's name, colour and icon, and saves it: PATCH for an existing topic,
 * POST for a new one. The name lives in the form, while colour and icon are gathered in `look`,
 * which the preview and the request share. While an existing topic is edited, changes to it are
 * loaded and taken into the open form. The promise settles when the sheet closes.
 */
import { LENGTHS } from '#common/limits';
import type { Chat, Topic } from '#common/types';
import { followChat } from '#components/followchat';
import { checkTopics } from '#components/topics';
import { COLOURS, hue, topicTile } from '#components/topictile';
import { api, requestKey } from '#core/api';
import { record } from '#core/records';
import { inTurn } from '#core/wishes';
import { choices } from '#kit/choices';
import { bindForm, field } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { redraw } from '#kit/redraw';
import { takeOver, touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import './forum.css';

const ICONS = '💬 📢 ❓ 💡 🎮 🎵 🎬 📚 💻 🛒 ⚽ ✈️ 🍕 🐾 🎨 📷 💰 🔧 ❤️ 🔥 🎉 📌 🗳 🧪'.split(' ');

const pick = (value: string | number, on: boolean, look: Html, content: string | Html): Html =>
  html`<button type="button" role="radio" data-value="${value}" aria-checked="${on}" ${look}>${content}</button>`;

/** Edits a topic, or creates one when none is given; null when the user cancels. */
export function editTopic(chat: Chat, topic?: Topic | null, icons = ICONS): Promise<Topic | null> {
  return new Promise((resolve) => {
    let saved: Topic | null = null;
    // An empty icon falls back to the first one, but colour 0 is a valid index, so only a missing
    // colour is drawn at random, from 0 to `COLOURS.length - 1`.
    const look = { icon: topic?.icon || icons[0], color: topic?.color ?? Math.floor(Math.random() * COLOURS.length) };
    // One key for the whole sheet: a second try after a refusal sends the same key.
    const key = requestKey();
    const { el, close, signal } = formSheet({
      title: topic ? 'Изменить тему' : 'Новая тема',
      full: true,
      body: html`
        <form class="form">
          <div class="topic-look">${topicTile(look)}</div>
          ${field('title', 'Название темы', { value: topic?.title, max: LENGTHS.topic })}
          <h2 class="section">Цвет</h2>
          <div class="topic-colours" role="radiogroup" aria-label="Цвет" data-name="color">
            ${COLOURS.map((name, i) => pick(i, i === look.color, html`style="${hue(i)}" aria-label="${name}"`, ''))}
          </div>
          <h2 class="section">Значок</h2>
          <div class="topic-icons" role="radiogroup" aria-label="Значок" data-name="icon">
            ${icons.map((icon) => pick(icon, icon === look.icon, html``, icon))}
          </div>
        </form>`,
      foot: html`<button type="button" class="btn primary wide">${topic ? 'Сохранить' : 'Создать тему'}</button>`,
      // Runs however the sheet closes. Only a successful submit has set `saved` by then, so all
      // other ways give null.
      onClose: () => setTimeout(() => resolve(saved), 20),
    });
    // Changes `look` in place, because `submit` reads the same object later.
    const choose = (change: Partial<typeof look>) => redraw($('.topic-look', el)!, topicTile(Object.assign(look, change)));
    const colours = choices($('.topic-colours', el)!, (value) => choose({ color: Number(value) }));
    const signs = choices($('.topic-icons', el)!, (icon) => choose({ icon }));
    const form = $<HTMLFormElement>('form', el)!;
    const load = async () => {
      const { topics } = await api.get(`/api/chats/${chat.id}/topics`, {
        as: record<{ topics: Topic[] }>({ topics: checkTopics }, ['topics']),
        signal,
      });
      // A topic that is gone from the answer gives an empty object, so there is nothing to take
      // over.
      return topics.find(({ id }) => id === topic?.id) ?? {};
    };
    const take = (now: Partial<Topic>) => {
      takeOver(form, now);
      // The values are read after `takeOver` has updated the form. They are text, so colour "0"
      // still passes the check below.
      const [color, icon] = [colours, signs].map(({ value }) => value);
      choose({ ...(color && { color: Number(color) }), ...(icon && { icon }) });
    };
    if (topic) followChat(chat.id, load, take, signal);
    bindForm(form, {
      button: $('.btn.primary', el),
      check: ({ title }) => ({ title: !title && 'Введите название темы' }),
      async submit({ title }) {
        // If the request fails, `close` isn't reached: the sheet stays open with what was typed,
        // and `saved` stays null.
        saved = topic
          ? await inTurn(`topic ${topic.id}`, () => api.patch<Topic>(`/api/topics/${topic.id}`, touched(form, { title, ...look })))
          : await api.post<Topic>(`/api/chats/${chat.id}/topics`, { title, ...look, key });
        close();
      },
    });
    if (!topic) readyToType($('[name="title"]', el));
  });
}
