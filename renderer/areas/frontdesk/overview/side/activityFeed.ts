import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asText, type Fields, isRecord } from '#core/kit/answers';
import { holdsTyped } from '#core/kit/searchText';
import { vocabulary } from '#ui/badges/vocabulary';

export interface ActivityEvent extends Fields {
  type?: string;
  label?: string;
  timestamp?: string;
  patient?: { id?: string; name?: string; mrn?: string } | null;
  actor?: string;
  details?: string;
}

export const activityKind = vocabulary({
  registration: ['Registrations'],
  admission: ['Admissions'],
  discharge: ['Discharges'],
  ed_arrival: ['Emergency arrivals'],
  opd_visit: ['Outpatient visits'],
});

const COLORS: Record<string, string> = {
  registration: '#4599F6',
  admission: '#EA580C',
  discharge: '#16A34A',
  ed_arrival: '#DC2626',
  opd_visit: '#7C3AED',
};

export const activityColor = ({ type = '' }: ActivityEvent): string =>
  (Object.hasOwn(COLORS, type) ? COLORS[type] : COLORS.registration) as string;

export const patientLine = ({ patient }: ActivityEvent): string =>
  [patient?.name || 'Unknown', patient?.mrn].filter(Boolean).join(' · ');

export const loadActivity = async (signal?: AbortSignal): Promise<ActivityEvent[]> =>
  dashboardAnalyticsService.getActivityFeed({}, signal);

/** The events of a kind whose patient or label has the typed words. */
export function matchingEvents(
  events: readonly ActivityEvent[],
  kind: string,
  search: string,
): ActivityEvent[] {
  return events.filter(event => {
    const patient = isRecord(event.patient) ? event.patient : {};
    const text = [patient.name, patient.mrn, event.label].map(asText).join(' ');
    return (kind === 'all' || event.type === kind) && holdsTyped(text, search);
  });
}
