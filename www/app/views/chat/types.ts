import type {} from '#core/events';

declare module '#core/events' {
  interface Events {
    /** A chat's draft was changed from outside its text field. */
    'draft:stored': number;
    /** A saved message was moved to another folder. */
    'saved:refresh': undefined;
  }
}
