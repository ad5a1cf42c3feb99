import type { HostingLimits } from '#common/records/admin';
import type { Service } from '../base/service';
import { setting } from '../duty/settings';

export const MB = 1 << 20;

/** The limits of each bot, as the staff has set them. */
export const limitsOf = (service: Service): HostingLimits => ({
  max: setting(service, 'host_max'),
  mem_mb: setting(service, 'host_mem_mb'),
  quota_mb: setting(service, 'host_quota_mb'),
  fetch_min: setting(service, 'host_fetch_min'),
  cpu_pct: setting(service, 'host_cpu_pct'),
});
