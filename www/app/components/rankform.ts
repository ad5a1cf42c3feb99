import { LENGTHS } from '#common/limits';
import type { ChatMember } from '#common/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import './rankform.css';

/** The top of a form about a member's rank, with the field `title`. */
export const rankForm = (member: ChatMember, about: string, label: string, intro?: Html): Html => html`
  <div class="rank-who">${avatar(member, 52)}<span class="grow"><b>${member.name}</b><small>${about}</small></span></div>
  ${intro}
  <label class="rank-title">
    <span>${label}</span>
    <span class="field"><input name="title" value="${member.admin_title}" maxlength="${LENGTHS.rank}" autocomplete="off"></span>
  </label>`;
