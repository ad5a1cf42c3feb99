/** Stickers that move, and custom emoji in texts: both are found in the page by themselves. */
import '#media/customemoji';
import '#media/stickerplayer';
