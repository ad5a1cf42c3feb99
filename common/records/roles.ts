import type { RightMap, Role } from '../types';

/** A role as those see it who hand out roles. */
export interface RoleRecord extends Role {
  perms: RightMap;
  /** Its members stand in a group of their own. */
  hoist: boolean;
  mentionable: boolean;
  /** False when it stands as high as the user, or higher. */
  editable: boolean;
  /** How many have it. */
  members: number;
}

/** Everything that can be given in a chat, with its words. */
export interface RoleCatalogue {
  /** The most senior first. */
  roles: RoleRecord[];
  role_perms: Record<string, string>;
  role_groups?: [title: string, keys: string[]][];
  hints?: Record<string, string>;
  /** Which of them the user has: they give and take no others. */
  own?: string[];
  admin_rights: Record<string, string>;
  admin_defaults: RightMap;
  my_rights: RightMap;
  can_manage: boolean;
  can_add_admins: boolean;
  server: boolean;
}
