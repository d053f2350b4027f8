import { messagingScreens } from '#ui/messaging/screens';
import { type AreaViews, backPage, given, joinViews, type ViewTable, view } from '#ui/shell/viewTable';

const common: ViewTable = {
  messages: view(messagingScreens.messages, {
    props: context => ({ backPage: backPage(context), initialOptions: given(context, 'messages') }),
    toggle: true,
  }),
  emailSettings: view(messagingScreens.emailSettings),
};

/** Every view of the administrators and the front desk, shown by the pages `admin-auth` and `admin`. */
export const adminViews = joinViews(
  common,
  import.meta.glob<AreaViews>('../../areas/*/adminViews.tsx', { eager: true }),
);
