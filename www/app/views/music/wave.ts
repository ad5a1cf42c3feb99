import { toTrack } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { toast } from '#kit/toast';
import type { More } from '#media/player/machine';
import { player } from '#media/player/player';
import { openFull } from './full';

/** What has played last is left out of what comes next. */
const REMEMBERED = 150;

const more: More = async (queue) => {
  const heard = queue.flatMap(({ trackId }) => trackId ?? []).slice(-REMEMBERED);
  return (await api.get(`/api/music/wave?skip=${heard}`, { as: answers.tracks })).map(toTrack);
};

/** Starts the stream that the service chooses for the user and that never ends. */
export async function playWave(): Promise<void> {
  const tracks = await api.get('/api/music/wave', { as: answers.tracks });
  if (!tracks.length) return void toast('В каталоге пока нет треков — загрузите первые!');
  player.play(tracks.map(toTrack), 0, more);
  openFull();
}
