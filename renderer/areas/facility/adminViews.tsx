/*
 * Ties the names of the facility administration's views to their screens, some with the props or
 * conditions that the shell needs to open them. The options of 'access-control' are also declared
 * as a type, by merging into the shared Views interface.
 */
import { canSeeFacilityRequests } from '#core/access/facilityRequests';
import { initialOptions, type ViewTable, view, visits } from '#ui/shell/viewTable';
import type { AccessOptions } from './access/StaffAccessEditor';
import { facilityScreens } from './screens';

declare module '#ui/shell/views' {
  interface Views {
    'access-control': AccessOptions;
  }
}

export const views: ViewTable = {
  levelAuthority: view(facilityScreens.levelAuthority),
  'facility-requests': view(facilityScreens.requests, { offered: canSeeFacilityRequests }),
  settings: view(facilityScreens.settings, {
    props: ({ onUserUpdate }) => ({ onUserUpdate }),
    toggle: true,
  }),
  facilityFeatures: view(facilityScreens.features),
  'access-control': view(facilityScreens.accessControl, {
    props: initialOptions('access-control'),
    fresh: visits('access-control'),
    // Options of some kind make it true; undefined or null makes it false.
    afresh: given => Boolean(given),
  }),
  audit: view(facilityScreens.audit),
  'clinical-library': view(facilityScreens.clinicalLibrary),
};
