export interface FileMark {
  label: string;
  colour: string;
}

/** The short mark that tells what a file is. */
export const fileIc = (_path: string): FileMark => ({ label: '·', colour: '#9e9e9e' });
