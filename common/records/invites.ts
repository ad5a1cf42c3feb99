import type { Chat, User } from '../types';

/** What a link leads to, for whoever has it. */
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
  /** Friends of the user who are there already. */
  friends: User[];
  /** An administrator lets people in. */
  approval: boolean;
  member: boolean;
  /** The user has asked and waits. */
  requested: boolean;
}

export interface InviteLink {
  code: string;
  link: string;
  /** One link of each chat is the primary one. */
  primary: boolean;
  name: string;
  uses: number;
  /** 0 for any number. */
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
    /** Somebody asks to be let into a chat of which the user decides. */
    join_request: { chat_id: number; title: string; user: User };
  }
}
