import type { GiveawayMedia } from '#common/types';
import type { Step } from '../base/steps';

export interface GiveawayRow {
  id: number;
  chat_id: number;
  /** Undefined in the general topic, and where there are no topics. */
  topic_id?: number;
  /** The message with its card, until that is deleted. */
  message_id?: number;
  /** The organizer, who pays. */
  user_id: number;
  /** The key of the gift, if that is the prize. */
  gift?: string;
  winners: number;
  /** Kopecks for each winner, held until the draw. */
  cost: number;
  /** The media of its messages, as they were at the beginning. */
  media: GiveawayMedia;
  drawn?: boolean;
}

/** A participant. `gone`: they have left the chat since. */
export interface EntrantRow {
  giveaway_id: number;
  user_id: number;
  gone?: boolean;
}

declare module '../base/database' {
  interface Tables {
    giveaways: GiveawayRow;
    entrants: EntrantRow;
  }
}

declare module '../base/timers' {
  interface Due {
    'giveaway ends': GiveawayRow['id'];
  }
}

// No foreign key to the chat: a giveaway outlives it, so that the money comes back.
export const steps: Step[] = [
  `CREATE TABLE giveaways (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     chat_id INTEGER NOT NULL,
     message_id INTEGER,
     user_id INTEGER NOT NULL,
     gift TEXT,
     winners INTEGER NOT NULL,
     cost INTEGER NOT NULL,
     media JSON NOT NULL,
     drawn BOOL,
     key TEXT,
     UNIQUE (user_id, key)
   );
   CREATE INDEX giveaways_by_chat ON giveaways (chat_id) WHERE drawn IS NOT TRUE;
   CREATE TABLE entrants (
     giveaway_id INTEGER NOT NULL REFERENCES giveaways ON DELETE CASCADE,
     user_id INTEGER NOT NULL,
     gone BOOL,
     PRIMARY KEY (giveaway_id, user_id)
   ) WITHOUT ROWID;`,
  // Until then, the money for all giveaways was held in one sum, tied kopecks included.
  (db) => {
    let tied = db.number`SELECT tied FROM accounts WHERE name = 'ahead'`;
    for (const {
      id,
      chat_id,
      user_id,
      winners,
      cost,
      media,
    } of db.all<GiveawayRow>`SELECT * FROM giveaways WHERE drawn IS NOT TRUE ORDER BY id`)
      for (let prize = 0; prize < winners; prize++) {
        const bound = Math.min(tied, cost);
        tied -= bound;
        const deal = { kind: 'giveaway', thing: `giveaway ${id}`, chat_id, title: media.title, waits: true, at: Date.now() } as const;
        db.add('deals', { ...deal, buyer_id: user_id, paid: cost, fee: 0, tied: bound });
      }
    db.run`UPDATE accounts SET tied = 0 WHERE user_id IS NULL`;
  },
  // As a foreign key, the number of the card follows the message.
  `ALTER TABLE giveaways ADD COLUMN topic_id INTEGER;
   ALTER TABLE giveaways ADD COLUMN card_id INTEGER REFERENCES messages ON DELETE SET NULL;
   UPDATE giveaways SET (card_id, topic_id) = (SELECT id, messages.topic_id FROM messages WHERE id = message_id);
   ALTER TABLE giveaways DROP COLUMN message_id;
   ALTER TABLE giveaways RENAME COLUMN card_id TO message_id;
   CREATE INDEX giveaways_by_message ON giveaways (message_id);`,
];
