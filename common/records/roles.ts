import type { RightMap, Role } from '../types';

/** A role, as those who manage roles see it. */
export interface RoleRecord extends Role {
  perms: RightMap;
  /** Its members stand under its name in the list. */
  hoist: boolean;
  mentionable: boolean;
  /** False for roles of the user's own rank or higher. */
  editable: boolean;
  /** How many members have it. */
  members: number;
}

/** The roles and rights of a chat, for the pages that edit them. */
export interface RoleCatalogue {
  /** The most senior first. */
  roles: RoleRecord[];
  role_perms: Record<string, string>;
  role_groups?: [title: string, keys: string[]][];
  hints?: Record<string, string>;
  /** The rights that the user has: they can't give or take others. */
  own?: string[];
  admin_rights: Record<string, string>;
  admin_defaults: RightMap;
  my_rights: RightMap;
  can_manage: boolean;
  can_add_admins: boolean;
  server: boolean;
}
