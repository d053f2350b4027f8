import {
  type BellNotification,
  notifiedDepartment,
  notifiedForm,
  notifiedPart,
  notifiedPatient,
  notifiedReferral,
  notifiedView,
} from './notificationRules';
import { facilityModules } from './shellSlots';
import type { Navigate, ViewName } from './views';

/** Views that are told more than which of their parts to show. */
const PARTS_OF: Readonly<Record<string, (item: BellNotification) => object | undefined>> = {
  departmentWorkspace: notifiedDepartment,
  formBuilder: notifiedForm,
};

/** Opens what a notice is about, as far as somebody has the view for it; `views` are theirs. */
export function openNotified(item: BellNotification, views: object, navigate: Navigate): void {
  const postmortemId = facilityModules.postmortemOf(item);
  const patient = notifiedPatient(item);
  const referralId = notifiedReferral(item);
  const name = notifiedView(item, views);
  const part = (PARTS_OF[name ?? ''] ?? notifiedPart)(item);
  if (postmortemId && 'postmortem' in views) navigate('postmortem', { postmortemId });
  else if (patient && 'patientDetails' in views) navigate('patientDetails', patient);
  else if (referralId && 'referrals' in views) navigate('referrals', { referralId });
  else if (name && part) navigate(name as ViewName, part);
  else if (name) navigate(name as ViewName);
}
