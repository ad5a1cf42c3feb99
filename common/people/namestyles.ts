/** Gradients in which a subscriber's name can be written, by key. The kit's style sheet holds their colours. */
export const NAME_STYLES: readonly string[] = ['sunset', 'ocean', 'aurora', 'gold', 'neon', 'candy', 'fire', 'mint'];
