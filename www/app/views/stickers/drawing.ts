/** Both modules find stickers and custom emoji in the page by themselves. */
import '#media/customemoji';
import '#media/stickerplayer';
