import { Button } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import type { SurveillanceEvent } from '../../services/surveillanceEvent';
import { EventSource } from './EventSource';
import { facilityName, formatEventDate, nameOfCode, sourceLook } from './eventLogRules';
import '../audit.css';

interface EventDetailModalProps {
  event: SurveillanceEvent | undefined;
  /** Programmes and indicators by their code. */
  programmeMap: ReadonlyMap<string, string>;
  facilityMap: ReadonlyMap<string, string>;
  onClose: () => void;
}

const isFilled = (fields: object) => Object.keys(fields).length > 0;

/** Everything that the server holds of one event. */
export function EventDetailModal({ event, programmeMap, facilityMap, onClose }: EventDetailModalProps) {
  if (!event) return null;
  const names = { codes: programmeMap, facilities: facilityMap };
  const facts: [label: string, value: string | number][] = [
    ['Event ID', event._id],
    ['Source', sourceLook(event.sourceType).label],
    ['Programme', nameOfCode(event.programCode, names)],
    ['Indicator', event.indicatorCode],
    ['Event Date', formatEventDate(event.eventDate)],
    ['Count', event.countValue ?? 0],
    ['Severity', event.severityFlag ? 'Severe' : 'Normal'],
    ['Facility', facilityName(event, names)],
    ['Region', event.regionCode],
    ['District', event.districtCode],
    ['Country', event.countryCode],
    ['Patient Fingerprint', event.patientFingerprint],
    ['PMI Status', event.pmiStatus],
    ['Age Group Split', isFilled(event.ageGroupSplit) ? JSON.stringify(event.ageGroupSplit) : ''],
    ['Dedup Key', event.dedupKey],
    ['Notes', event.notes],
    ['Created', formatDateTime(event.createdAt)],
  ];
  return (
    <Dialog
      title={
        <span className="sa-title">
          Event Detail <EventSource source={event.sourceType} />
        </span>
      }
      size={620}
      onClose={onClose}
      foot={<Button onClick={onClose}>Close</Button>}
    >
      <dl className="sa-facts">
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value === '' ? '—' : value}</dd>
          </div>
        ))}
        {isFilled(event.payload) && (
          <div>
            <dt>Payload</dt>
            <dd>
              <pre>{JSON.stringify(event.payload, null, 2)}</pre>
            </dd>
          </div>
        )}
      </dl>
    </Dialog>
  );
}
