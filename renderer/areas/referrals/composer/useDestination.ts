import { asText, idOf } from '#core/kit/answers';
import { getCurrentUser, getFacilityId } from '#core/session/sessionStore';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import type { ReceivingDepartment, ReferralClinician, RoutePreview } from '../services/destinations';
import { referralsService } from '../services/referralsService';
import { type DestinationStatus, destinationStatus, isMeant } from './destinationRules';
import type { ReferralDraft } from './referralDraft';

export interface Destination {
  facilityId: string;
  departments: LoadedState<ReceivingDepartment[]>;
  clinicians: LoadedState<ReferralClinician[]>;
  route: LoadedState<RoutePreview>;
  /** The draft with what the server says of the chosen place. */
  judged: ReferralDraft;
}

const facilityOf = ({ mode, facility, returnTarget }: ReferralDraft): string => {
  if (mode === 'internal') return getFacilityId() ?? '';
  if (mode === 'facility') return facility?.id ?? '';
  return mode === 'return' ? (returnTarget?.facilityId ?? '') : '';
};

/** The list may be older than a change of the priority: the way to the chosen facility is judged once more. */
function statusNow(
  { facility, facilityStatus }: ReferralDraft,
  route?: RoutePreview,
): DestinationStatus | undefined {
  if (!facility || !route) return facilityStatus;
  const { effect, message, enforcing } = route;
  return destinationStatus({ ...facility, routing: { effect, message } }, enforcing);
}

/** Departments and doctors of the chosen place, and the way to it. One department that the caller meant is chosen. */
export function useDestination(draft: ReferralDraft, templates?: readonly string[]): Destination {
  const { mode, priority, returnTarget } = draft;
  const facilityId = facilityOf(draft);
  const departments = useLoaded({
    choice: [facilityId],
    when: facilityId !== '',
    load: signal => referralsService.getFacilityDepartments(facilityId, signal),
  });
  const meant = departments.data?.filter(each => isMeant(each, templates)) ?? [];
  const departmentId = draft.departmentId ?? (meant.length === 1 ? idOf(meant[0]) : undefined);
  const clinicians = useLoaded({
    choice: [facilityId, departmentId],
    when: facilityId !== '' && Boolean(departmentId),
    load: signal => referralsService.getClinicians({ facilityId, departmentId }, signal),
  });
  const isRouted = mode === 'facility' || mode === 'return';
  const route = useLoaded({
    choice: [mode, facilityId, priority],
    when: isRouted && facilityId !== '',
    load: signal =>
      referralsService.previewRoute(
        {
          toFacilityId: facilityId,
          patientId: draft.patientId,
          priority,
          ...(mode === 'return' && { returnsReferralId: returnTarget?.referralId ?? 'none' }),
        },
        signal,
      ),
  });
  const own = getCurrentUser();
  const ownIds = [idOf(own), asText(own?.userId)].filter(Boolean);
  const servesIt = clinicians.data?.some(each => ownIds.includes(asText(each.userId) || asText(each.id)));
  return {
    facilityId,
    departments,
    clinicians,
    route,
    judged: {
      ...draft,
      departmentId,
      ownFacilityId: getFacilityId() ?? undefined,
      route: route.data,
      facilityStatus: statusNow(draft, route.data),
      referringToOwnDept: mode === 'internal' && servesIt === true,
    },
  };
}
