import type { Area } from '../base/service';
import { blocks } from './blocks';
import { reports } from './reports';
import { silences } from './silences';
import { steps } from './tables';

/** People keep others away from themselves, administrators keep them quiet, and moderators hear of what is wrong. */
export default {
  needs: ['messages', 'community'],
  steps,
  start(service) {
    blocks(service);
    reports(service);
    silences(service);
  },
} satisfies Area;
