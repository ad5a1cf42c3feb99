import type { Chat, User } from '../types';

/** The chat behind an invitation link. */
export interface InvitePreview {
  chat: Pick<
    Chat,
    | 'id'
    | 'type'
    | 'title'
    | 'avatar'
    | 'avatar_video'
    | 'color'
    | 'verified'
    | 'is_public'
    | 'server'
    | 'members_count'
    | 'description'
    | 'sub_price'
    | 'sub_mark'
  >;
  /** Friends of the user who are members. */
  friends: User[];
  /** Administrators approve new members. */
  approval: boolean;
  member: boolean;
  /** The user has asked to join and waits. */
  requested: boolean;
}

export interface InviteLink {
  code: string;
  link: string;
  /** Each chat has one primary link. */
  primary: boolean;
  name: string;
  uses: number;
  /** 0 for no limit. */
  max_uses: number;
  expires_at: number | null;
  expired: boolean;
  approval: boolean;
}

export interface JoinRequest {
  user: User;
  created_at: number;
}

export interface ChatInvites {
  invites: InviteLink[];
  requests: JoinRequest[];
  is_public: boolean;
  username: string | null;
}

declare module '../types' {
  interface ServerFrames {
    /** Somebody asks to join a chat that the user manages. */
    join_request: { chat_id: number; title: string; user: User };
  }
}
