/** The longest increasing subsequence: the most items that can stay in place while the others move. */
export function increasing<T>(items: readonly T[], numberOf: (item: T) => number): T[] {
  const numbers = items.map(numberOf);
  /** For each length, the end of the sequence that ends with the lowest number. */
  const ends: number[] = [];
  const before: number[] = [];
  for (const [i, number] of numbers.entries()) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (numbers[ends[middle]] < number) low = middle + 1;
      else high = middle;
    }
    before[i] = ends[low - 1] ?? -1;
    ends[low] = i;
  }
  const found: T[] = [];
  for (let at = ends.at(-1) ?? -1; at >= 0; at = before[at]) found.push(items[at]);
  return found.reverse();
}
