/**
 * The screens that families open for each other. One sorted line per family, with a description for `npm run map`. Each screen loads on
 * first use.
 */
export * from './views/accessibility/screens'; // sizes, contrast, animations, data saving
export * from './views/accounts/screens'; // several accounts on one device
export * from './views/admin/screens'; // the panel of the service's staff
export * from './views/applock/screens'; // the code that unlocks the application
export * from './views/auth/screens'; // signing up, signing in, a forgotten password
export * from './views/boosts/screens'; // votes that raise the level of a chat or bot
export * from './views/bots/screens'; // the user's own bots, and those of a chat
export * from './views/calls/screens'; // calls, of two and of groups
export * from './views/chat/screens'; // the open conversation
export * from './views/chatinfo/screens'; // the page about a chat, and editing it
export * from './views/chatlock/screens'; // chats behind a code, and hidden ones
export * from './views/chats/screens'; // the list of chats, with folders, search and new chats
export * from './views/comments/screens'; // what people write beneath posts
export * from './views/editors/screens'; // cropping, drawing, trimming before something is sent
export * from './views/feed/screens'; // posts, the first tab
export * from './views/forum/screens'; // a group whose conversation has topics
export * from './views/friends/screens'; // friends, requests, people to meet
export * from './views/games/screens'; // throws and games of two in a conversation
export * from './views/gates/screens'; // checks after signing in: a mail address, a proof of not being a program
export * from './views/gifts/screens'; // gifts, sent and owned
export * from './views/giveaways/screens'; // prizes that a channel draws among its readers
export * from './views/hashtags/screens'; // posts and messages with a hashtag
export * from './views/importer/screens'; // histories from other messengers
export * from './views/install/screens'; // installing the application, and its notifications
export * from './views/invites/screens'; // links that lead into a chat
export * from './views/liveplaces/screens'; // locations, fixed and live
export * from './views/manage/screens'; // what administrators do in a chat
export * from './views/moderation/screens'; // blocking, reporting, silencing
export * from './views/music/screens'; // tracks, playlists, the player
export * from './views/office/screens'; // documents, spreadsheets and PDF files
export * from './views/once/screens'; // photos and videos that open only once
export * from './views/ownership/screens'; // passing a chat on to another owner
export * from './views/packmarket/screens'; // sticker packs that people sell
export * from './views/paid/screens'; // channels with a monthly subscription
export * from './views/passkeys/screens'; // signing in without a password
export * from './views/premium/screens'; // the subscription
export * from './views/privacy/screens'; // who sees the user's data and may write to them
export * from './views/profile/screens'; // a person, the user among them
export * from './views/protection/screens'; // security of account and device: second factor, encryption
export * from './views/proxy/screens'; // servers, regions and a proxy on the way there
export * from './views/qrlogin/screens'; // signing in by a QR code
export * from './views/releases/screens'; // newer versions of the program, offered or forced
export * from './views/reminders/screens'; // reminders of messages
export * from './views/roles/screens'; // members' roles and administrators' rights
export * from './views/secret/screens'; // beginning a secret chat
export * from './views/server/screens'; // servers with channels for text and voice
export * from './views/settings/screens'; // the settings, their tab and pages
export * from './views/shop/screens'; // the shop of the service: looks, stickers, names
export * from './views/stats/screens'; // a chat's figures
export * from './views/stickers/screens'; // choosing, making and collecting stickers and emoji
export * from './views/storage/screens'; // storage on this device
export * from './views/studio/screens'; // writing a bot
export * from './views/themes/screens'; // colour themes of the application
export * from './views/verify/screens'; // the badge beside a name
export * from './views/viewer/screens'; // photos and videos, full size
export * from './views/wallet/screens'; // money: balance, transfers, bills
export * from './views/webapp/screens'; // mini-apps of bots
