import { dashboardAnalyticsService } from '#areas/reports/services/dashboardAnalyticsService';
import { asText, type Fields, isRecord } from '#core/kit/answers';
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

/** The events of a kind in whose patient or label the text occurs. */
export function matchingEvents(
  events: readonly ActivityEvent[],
  kind: string,
  search: string,
): ActivityEvent[] {
  const text = search.trim().toLowerCase();
  return events.filter(event => {
    const patient = isRecord(event.patient) ? event.patient : {};
    const words = [patient.name, patient.mrn, event.label].map(word => asText(word).toLowerCase());
    return (kind === 'all' || event.type === kind) && (!text || words.some(word => word.includes(text)));
  });
}
