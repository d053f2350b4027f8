/*
 * Declares the views that this area gives to the shell: which roles have each one, how its page is
 * loaded, and which props it takes from the shell's context.
 */
import { areaViews, backPage, given } from '#ui/shell/areaViews';

/**
 * Merges the extra key into the shell's own interface; this exists for the type checker only.
 */
declare module '#ui/shell/views' {
  interface Views {
    /** Of the person; those of the research unit are under `settings`. */
    ownSettings: NoOptions;
  }
}

export const views = areaViews({
  // Messages name people, and have no place in research.
  messages: {
    for: ['admin', 'catering', 'doctor', 'maintenance', 'nurse', 'pharmacy', 'radiology'],
    // Imported on demand, so the page's code is not loaded before somebody opens it.
    open: () => import('#ui/messaging/MessagesPage').then(m => m.MessagesPage),
    props: context => ({ backPage: backPage(context), initialOptions: given(context, 'messages') }),
    toggle: true,
  },
  emailSettings: {
    for: ['admin'],
    open: () =>
      import('#ui/messaging/emails/EmailNotificationSettingsPage').then(m => m.EmailNotificationSettingsPage),
  },
  settings: {
    for: ['department', 'doctor', 'nurse'],
    open: () => import('./settings/UserSettingsPage').then(m => m.UserSettingsPage),
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
    but: {
      department: {
        // A department gets the same page with a subtitle of its own; `onUserUpdate` is handed
        // over here as well.
        props: ({ onUserUpdate }) => ({
          onUserUpdate,
          subtitle: "How you appear to your department's members.",
        }),
      },
    },
  },
  ownSettings: {
    for: ['research'],
    open: () => import('./settings/UserSettingsPage').then(m => m.UserSettingsPage),
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
  },
});
