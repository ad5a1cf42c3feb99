import { toTrack } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { toast } from '#kit/toast';
import type { More } from '#media/player/machine';
import { player } from '#media/player/player';
import { openFull } from './full';

/** So many recently played tracks aren't repeated. */
const REMEMBERED = 150;

const more: More = async (queue) => {
  const heard = queue.flatMap(({ trackId }) => trackId ?? []).slice(-REMEMBERED);
  return (await api.get(`/api/music/wave?skip=${heard}`, { as: answers.tracks })).map(toTrack);
};

/** Plays an endless mix that the service chooses for the user. */
export async function playWave(): Promise<void> {
  const tracks = await api.get('/api/music/wave', { as: answers.tracks });
  if (!tracks.length) return void toast('В каталоге пока нет треков — загрузите первые!');
  player.play(tracks.map(toTrack), 0, more);
  openFull();
}
