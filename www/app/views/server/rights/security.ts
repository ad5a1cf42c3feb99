/*
 * Builds a settings page from the server's permission data, keeps it up to date and posts the
 * edited values back. The data from permsFor fills the form first, and followChat later brings
 * values from permMeta through load and takeOver. Verification lives in a choice group and the two
 * AFK values in ordinary form fields, so submit joins both sources into one request body. The
 * unsaved watcher has to exist before the page, which takes its mayLeave, but can begin only once
 * there is an element to watch.
 */
import { plural } from '#common/format';
import { followChat } from '#components/followchat';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { choices } from '#kit/choices';
import { bindForm, selectField } from '#kit/form';
import { $, html } from '#kit/html';
import { page } from '#kit/pages';
import { choiceRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { takeOver, touched } from '#kit/touched';
import { watchForm } from '#kit/unsaved';
import type { ServerBase } from '../base';
import { isVoice } from '../channels/grouping';
import { numberField } from '../channels/numberfield';
import { permMeta, permsFor } from './catalogue';
import { pageIntro, saveFoot } from './parts';

/**
 * Indexed by the position of a text in known.verify_levels, so the order matters: 0 is the first
 * name and 4 the last.
 */
const LEVELS = ['Нет', 'Низкий', 'Средний', 'Высокий', 'Наивысший'];

const SILENCES = [1, 5, 15, 30, 60];
/**
 * Whole hours have no remainder and are counted in hours: 60 % 60 is 0, so 60 becomes 1 hour,
 * while 15 stays 15 minutes.
 */
const minutes = (count: number): string =>
  count % 60 ? plural(count, 'минута', 'минуты', 'минут') : plural(count / 60, 'час', 'часа', 'часов');

/** Edits the requirements for new members, and the channel to which inactive people are moved. */
export async function securitySettings(server: ServerBase): Promise<void> {
  const { id } = server.chat;
  const known = await permsFor(server.chat);
  // Without the permission data there is nothing to fill the form with, so no page is opened.
  if (!known) return;
  const { verification, afk_channel } = known;
  // The server's data may not be loaded yet. The list is then empty, and a chosen AFK channel is
  // offered as a hidden one.
  const voice = (server.data?.channels ?? []).filter(isVoice);
  const unsaved = watchForm();
  const { el, signal } = page({
    title: 'Безопасность и AFK',
    chat: id,
    mayLeave: unsaved.mayLeave,
    body: html`
      <div class="page-body"><form class="form">
        ${pageIntro('shield', 'Безопасность', 'Защита от рейдов и спамеров: кто может писать сразу после входа. Участники с ролями и администраторы не проверяются.')}
        <h2 class="section">Уровень проверки</h2>
        <div class="list" role="radiogroup" aria-label="Уровень проверки" data-name="verification">
          ${known.verify_levels.map((text, level) =>
            choiceRow(String(level), LEVELS[level], level === verification, {
              picture: html`<i class="rights-level" data-level="${level}"></i>`,
              sub: level ? text : 'Писать может кто угодно',
            }),
          )}
        </div>
        <h2 class="section">AFK</h2>
        ${selectField(
          'afk_channel',
          'AFK-канал',
          [
            ['0', 'Нет AFK-канала'],
            ...voice.map(({ id, title }): [string, string] => [String(id), `🔊 ${title}`]),
            // The user may not see the chosen channel. Without this choice, saving would replace it.
            ...(afk_channel && !voice.some(({ id }) => id === afk_channel)
              ? [[String(afk_channel), '🔊 Скрытый канал'] as [string, string]]
              : []),
          ],
          String(afk_channel ?? 0),
        )}
        ${numberField('afk_timeout', 'Через сколько молчания переносить', SILENCES, known.afk_timeout ?? 5, minutes)}
        <p class="note">Кто молчит в голосовом канале дольше этого времени, автоматически переносится в AFK-канал.</p>
      </form></div>
      ${saveFoot}`,
  });
  unsaved.begin(el);
  const level = choices($('[role="radiogroup"]', el)!, () => {});
  const form = $<HTMLFormElement>('form', el)!;
  const load = async () => {
    const { verification, afk_channel, afk_timeout } = await permMeta(id, true);
    return { verification, afk_channel: afk_channel ?? 0, afk_timeout: afk_timeout ?? 5 };
  };
  followChat(id, load, (now) => takeOver(form, now), signal);
  bindForm(form, {
    button: $('.rights-foot .btn', el),
    async submit({ afk_channel, afk_timeout }) {
      // Form values arrive as strings. The choice '0' becomes 0 and then null, which stands for no
      // AFK channel, whereas '42' becomes 42.
      const body = touched(form, {
        verification: Number(level.value),
        afk_channel: Number(afk_channel) || null,
        afk_timeout: Number(afk_timeout),
      });
      // If saving fails, the await throws and neither the message nor the reload below is reached.
      await unsaved.save(() => inTurn(`security ${id}`, () => api.post(`/api/servers/${id}/settings`, body)));
      toast('Сохранено');
      haptic(15);
      await server.reload();
    },
  });
}
