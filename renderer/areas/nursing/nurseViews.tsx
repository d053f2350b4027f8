import { hasWards } from '#core/access/features';
import { firstOf } from '#core/kit/answers';
import { backPage, given, initialOptions, type ViewTable, view } from '#ui/shell/viewTable';
import { CriticalAlerts } from './alerts/CriticalAlerts';
import { nursingScreens } from './screens';
import { NurseDashboard } from './shift/NurseDashboard';

declare module '#ui/shell/views' {
  interface Views {
    /** The medicine round; with a patient, it opens on their medicines. */
    medications: { patientId?: string };
  }
}

export const around = CriticalAlerts;

export const views: ViewTable = {
  // Every shift begins here, so it comes along with the page and is not fetched after it.
  dashboard: view(NurseDashboard),
  patients: view(nursingScreens.patients),
  tasks: view(nursingScreens.tasks),
  wardStaffing: view(nursingScreens.wardStaffing, { offered: hasWards }),
  medications: view(nursingScreens.medicines, {
    props: initialOptions('medications'),
    fresh: context => given(context, 'medications')?.patientId,
  }),
  patientDetails: view(nursingScreens.patientDetail, {
    props: context => ({ patient: given(context, 'patientDetails') ?? {}, backPage: backPage(context) }),
    // Nothing of one patient may stay on screen under the next one's name.
    fresh: context => {
      const { _id, id, patientId } = given(context, 'patientDetails') ?? {};
      return firstOf(_id, id, patientId);
    },
    keep: (options, former) => options ?? former,
  }),
  transfusions: view(nursingScreens.transfusions),
};
