import { untilLoaded } from '#core/net/untilanswered';
// what the desktop program draws over a game: messages, who speaks

import { bus } from '#core/bus';
import { hasNative } from '#core/platform';

// Only the desktop wrapper can draw over a game.
if (hasNative('overlay'))
  bus.on('start:user', () => {
    void untilLoaded(() => import('./messages')).then(({ feedMessages }) => feedMessages());
    void untilLoaded(() => import('./voice')).then(({ feedVoice }) => feedVoice());
  });
