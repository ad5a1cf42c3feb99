import { untilLoaded } from '#core/net/untilanswered';
// the desktop application's overlay over games: new messages, and who speaks in a call

import { bus } from '#core/bus';
import { hasNative } from '#core/platform';

if (hasNative('overlay'))
  bus.on('start:user', () => {
    void untilLoaded(() => import('./messages')).then(({ feedMessages }) => feedMessages());
    void untilLoaded(() => import('./voice')).then(({ feedVoice }) => feedVoice());
  });
