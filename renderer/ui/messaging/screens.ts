import { screen } from '../shell/screen';

/** The messaging screens among the administrators' views. */
export const messagingScreens = {
  messages: screen(() => import('./MessagesPage').then(m => m.MessagesPage)),
  emailSettings: screen(() =>
    import('./emails/EmailNotificationSettingsPage').then(m => m.EmailNotificationSettingsPage),
  ),
};
