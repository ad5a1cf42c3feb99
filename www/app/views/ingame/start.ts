// what the desktop program draws over a game: messages, who speaks

import { bus } from '#core/bus';
import { hasNative } from '#core/platform';

// Only the desktop wrapper can draw over a game.
if (hasNative('overlay'))
  bus.on('start:user', () => {
    void import('./messages').then(({ feedMessages }) => feedMessages());
    void import('./voice').then(({ feedVoice }) => feedVoice());
  });
