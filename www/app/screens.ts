/** Every screen that another part opens, one sorted line a family that says what it is. Each loads on first use. */
export * from './views/accessibility/screens'; // sizes, contrast, movement, saving of data
export * from './views/accounts/screens'; // several accounts on one device
export * from './views/admin/screens'; // what the staff of the service sees and decides
export * from './views/applock/screens'; // the code without which the application stays shut
export * from './views/auth/screens'; // signing up, signing in, a forgotten password
export * from './views/boosts/screens'; // votes that lift a chat or bot to higher levels
export * from './views/bots/screens'; // the user's own bots, and those of a chat
export * from './views/calls/screens'; // calls, of two and of groups
export * from './views/chat/screens'; // the open conversation
export * from './views/chatinfo/screens'; // all about a chat, and how it is edited
export * from './views/chatlock/screens'; // chats behind a code, and hidden ones
export * from './views/chats/screens'; // the list of chats: folders, search, new ones
export * from './views/comments/screens'; // what people write beneath posts
export * from './views/editors/screens'; // cropping, drawing, trimming before something is sent
export * from './views/feed/screens'; // posts, the first tab
export * from './views/forum/screens'; // a group whose conversation has topics
export * from './views/friends/screens'; // friends, requests, people to meet
export * from './views/games/screens'; // throws and games of two in a conversation
export * from './views/gates/screens'; // what the service wants first: an address, a sign of life
export * from './views/gifts/screens'; // gifts, sent and owned
export * from './views/giveaways/screens'; // prizes that a channel draws among its readers
export * from './views/hashtags/screens'; // all that carries a tag
export * from './views/importer/screens'; // histories from other messengers
export * from './views/install/screens'; // the application on the home screen, its notices
export * from './views/invites/screens'; // links that lead into a chat
export * from './views/liveplaces/screens'; // where somebody is, or is on the way
export * from './views/manage/screens'; // a chat in the hands of its administrators
export * from './views/moderation/screens'; // blocking, reporting, silencing
export * from './views/music/screens'; // tracks, playlists, the player
export * from './views/office/screens'; // documents, spreadsheets and PDF files
export * from './views/once/screens'; // photos and videos that are seen only once
export * from './views/ownership/screens'; // a chat goes to another owner
export * from './views/packmarket/screens'; // packs of stickers that people draw and sell
export * from './views/paid/screens'; // channels that cost something every month
export * from './views/passkeys/screens'; // signing in without a password
export * from './views/premium/screens'; // the subscription
export * from './views/privacy/screens'; // who may see what and write
export * from './views/profile/screens'; // a person, the user among them
export * from './views/protection/screens'; // how well account and device are protected; second step, encryption
export * from './views/proxy/screens'; // servers, regions and a proxy on the way there
export * from './views/qrlogin/screens'; // signing in by a QR code
export * from './views/releases/screens'; // newer versions of the program, offered or forced
export * from './views/reminders/screens'; // a message that comes back later
export * from './views/roles/screens'; // members' roles and administrators' rights
export * from './views/secret/screens'; // the beginning of a secret chat
export * from './views/server/screens'; // a place with channels for text and voice
export * from './views/settings/screens'; // the settings, their tab and pages
export * from './views/shop/screens'; // what the service sells: looks, stickers, names
export * from './views/stats/screens'; // a chat's figures
export * from './views/stickers/screens'; // choosing, making and collecting stickers and emoji
export * from './views/storage/screens'; // room on this device
export * from './views/studio/screens'; // writing a bot
export * from './views/themes/screens'; // colours of the whole application
export * from './views/verify/screens'; // the badge beside a name
export * from './views/viewer/screens'; // photos and videos, full size
export * from './views/wallet/screens'; // money: balance, transfers, bills
export * from './views/webapp/screens'; // applications that bots bring
