import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { h, html } from '#kit/html';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

/** In the service's public earning chat, each reward of a user floats up over the page. */
async function watchEarnings(view: ChatView): Promise<void> {
  const { el, signal } = view;
  try {
    await api.get('/api/earn', { signal });
  } catch {
    return;
  }
  bus.on(
    'ws:earn',
    ({ amount }) => {
      const label = h(html`<div class="earned">+${amount.toLocaleString('ru-RU')} ₽</div>`);
      el.append(label);
      after(1600, () => label.remove());
    },
    { signal },
  );
}

export const feature: Feature = {
  onOpen: (view) => view.chat.username === 'vantiro_chat' && void watchEarnings(view),
};
