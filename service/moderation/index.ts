import type { Area } from '../base/service';
import { blocks } from './blocks';
import { reports } from './reports';
import { silences } from './silences';
import { steps } from './tables';

/** Blocking people, silencing members, and reports to the staff. */
export default {
  needs: ['messages', 'community'],
  steps,
  start(service) {
    blocks(service);
    reports(service);
    silences(service);
  },
} satisfies Area;
