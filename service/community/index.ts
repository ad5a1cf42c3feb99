import type { Area } from '../base/service';
import type { ChatRow } from '../chats/tables';
import { picture } from '../messages/seed';
import { content } from './content';
import { editing } from './editing';
import { people } from './people';
import { rules } from './rules';
import { steps } from './tables';

/** What administrators of groups and channels decide: the profile, the members and the rules for writing. */
export default {
  needs: ['messages', 'premium'],
  steps,
  start(service) {
    editing(service);
    people(service);
    rules(service);
    content(service);
  },
  seed(seed) {
    const { db } = seed.service;
    const trip = db.one<ChatRow>`SELECT * FROM chats WHERE title = 'Поход на Ладогу'`;
    if (trip) db.change('chats', trip, { banner: picture(seed, 'ridge').url });
  },
} satisfies Area;
