import { settingsScreens } from '#areas/auth/screens';
import { patientScreens } from '#areas/patients/screens';
import { messagingScreens } from '#ui/messaging/screens';
import { backPage, given, type ViewTable, view } from '#ui/shell/viewTable';

/** What everybody has in a role's dashboard. */
export const commonViews: ViewTable = {
  messages: view(messagingScreens.messages, {
    props: context => ({ backPage: backPage(context), initialOptions: given(context, 'messages') }),
    toggle: true,
  }),
  myAssignedDocuments: view(patientScreens.assignedDocuments),
  settings: view(settingsScreens.userSettings, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
};

/** Doctors and nurses upload papers as the front desk does. */
export const documentUpload = view(patientScreens.documentUpload);
