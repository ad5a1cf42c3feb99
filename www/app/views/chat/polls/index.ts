export { addTask, checklistHtml, tick } from './checklist';
export { checklistDialog, pollDialog } from './create';
export { pollHtml, vote } from './poll';
