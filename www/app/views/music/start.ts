import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';

// The bar comes with the first track, and looks after itself then.
bus.on('player:track', () => void import('./bar').then(({ drawBar }) => drawBar()));

bus.on('start:online', () => {
  const waits = ls.keys('begun_').some((key) => key.includes('_music '));
  if (waits) void untilLoaded(() => import('./upload')).then(({ resumeTracks }) => resumeTracks());
});
