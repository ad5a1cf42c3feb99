import type { StaffTab } from '../tab';
import overview from './overview';

/** The same figures, for those who look for money. */
export default { ...overview, key: 'p2p', title: 'Финансы', icon: 'wallet', sub: undefined, place: undefined } satisfies StaffTab;
