/*
 * Joins the parts of the server area into one description: the areas it needs, its table steps, a
 * start function, two predefined public servers and the seed. The parts don't get each other as
 * arguments; they receive the same service and register their routes and timers on it.
 */
import type { Area } from '../base/service';
import { afk } from './afk';
import { automod } from './automod';
import { catalogue } from './catalogue';
import { channels } from './channels';
import { emoji } from './emoji';
import { events } from './events';
import { making } from './making';
import { members } from './members';
import { rules } from './rules';
import { seed } from './seed';
import { settings } from './settings';
import { steps } from './tables';
import { voice } from './voice';

/** Servers: groups with channels, categories, rules, events and emoji. */
export default {
  needs: ['roles', 'stickers', 'moderation', 'activity', 'invites', 'calls', 'reminders'],
  steps,
  // A new part needs a place in this list as well as an import, since importing it registers
  // nothing. Results are ignored, so a part that returned a promise wouldn't be awaited.
  start(service) {
    for (const part of [making, channels, settings, members, rules, events, automod, emoji, catalogue, voice, afk]) part(service);
  },
  talks: [
    {
      file: 'tavern',
      type: 'group',
      who: 'anya ilya kostya dina timur sonya viktor',
      chat: {
        title: 'Таверна «Северный ветер»',
        username: 'north_tavern',
        is_public: true,
        description: 'Настольные и ролевые игры голосом. Новичкам рады, кубики выдаём',
        forum: true,
        server: true,
      },
      avatar: 'night.jpg',
    },
    {
      file: 'library',
      type: 'group',
      who: 'marina sonya',
      chat: {
        title: 'Тихая библиотека',
        username: 'quiet_library',
        is_public: true,
        description: 'Читаем вслух по очереди',
        forum: true,
        server: true,
      },
    },
  ],
  seed,
} satisfies Area;
