/** The width of a column in pixels, from that in a file. */
export const pixelsOf = (width: number): number => Math.round(width * 7.2 + 10);

export const widthOf = (pixels: number): string => Math.max(2, (pixels - 10) / 7.2).toFixed(2);
