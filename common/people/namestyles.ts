/** Gradients for the names of subscribers. Their colours are in the kit's style sheet. */
export const NAME_STYLES: readonly string[] = ['sunset', 'ocean', 'aurora', 'gold', 'neon', 'candy', 'fire', 'mint'];
