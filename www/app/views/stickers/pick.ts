import { emojiTable } from '#components/emojitable';
import { sheet } from '#kit/sheet';

/** Not used by any screen yet. */
export function pickEmoji(title = 'Выберите эмодзи'): Promise<string | null> {
  return new Promise((resolve) => {
    // `onClose` reads this when the sheet closes, so a choice has to be stored before `close()`;
    // closing without one leaves null.
    let picked: string | null = null;
    const { body, close, signal } = sheet({ title, full: true, onClose: () => resolve(picked) });
    body.classList.add('emoji-sheet');
    emojiTable(body, {
      pick(emoji) {
        picked = emoji;
        close();
      },
      signal,
    });
  });
}
