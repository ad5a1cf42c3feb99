import type { StaffTab } from '../tab';
import overview from './overview';

/** The overview under another name, for staff who look for money. */
export default { ...overview, key: 'p2p', title: 'Финансы', icon: 'wallet', sub: undefined, place: null } satisfies StaffTab;
