/*
 * Fills the table that maps a message type to the body that draws it, and registers the features
 * of this folder. All of it runs on import: `setBubbles` first, then `addFeature` for what the
 * glob found.
 */
import { album } from '../bubbles/album';
import { audio } from '../bubbles/audio';
import { call } from '../bubbles/call';
import { contact } from '../bubbles/contact';
import { file } from '../bubbles/file';
import { location } from '../bubbles/location';
import { media } from '../bubbles/media';
import { sticker } from '../bubbles/sticker';
import { text } from '../bubbles/text';
import { videonote } from '../bubbles/videonote';
import { voice } from '../bubbles/voice';
import { addFeature, type Bubbles, type Feature, setBubbles } from '../feature';
import { dice, game } from './games';
import { giveaway, giveaway_result } from './giveaways';
import { chat_sale, gift, import_req, invoice, transfer } from './money';
import { checklist, poll } from './polls';
import { enc } from './secret';

/**
 * The keys are message types. `gif`, `image` and `video` share the `media` body.
 */
const BUBBLES: Bubbles = {
  album,
  audio,
  call,
  chat_sale,
  checklist,
  contact,
  dice,
  enc,
  file,
  game,
  gif: media,
  gift,
  giveaway,
  giveaway_result,
  image: media,
  import_req,
  invoice,
  location,
  poll,
  sticker,
  text,
  transfer,
  video: media,
  videonote,
  voice,
};
setBubbles(BUBBLES);

/**
 * `eager` loads the modules together with this one, so the loop needs no await. A new file here is
 * registered without a list to edit, but it must export `feature`.
 */
const found = import.meta.glob<Feature>(['./*.ts', '!./index.ts', '!./*.test.ts'], { eager: true, import: 'feature' });
for (const feature of Object.values(found)) addFeature(feature);
