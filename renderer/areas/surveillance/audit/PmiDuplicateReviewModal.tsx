import { Button, Textarea } from '@mantine/core';
import { useState } from 'react';
import { capital } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { Decisions } from '../duplicates/Decisions';
import { sideName } from '../duplicates/mpiRules';
import { PairComparison } from '../duplicates/PairComparison';
import type { EventSummary, PatientIdentityPair } from '../services/patientIdentityPair';
import { useSurveillanceNames } from '../shared/useSurveillanceNames';
import { classColor, scoreColor, scoreText } from './auditColumns';
import { longDay } from './auditRules';
import { DecisionMessage } from './DecisionMessage';
import { nameOfCode } from './events/eventLogRules';
import { useDecision } from './useDecision';
import './audit.css';

function EventCard({ title, event, id }: { title: string; event: EventSummary | undefined; id: string }) {
  const names = useSurveillanceNames();
  return (
    <section className="sa-event">
      <h3>{title}</h3>
      {event ? (
        <dl>
          {(
            [
              ['Programme', nameOfCode(event.programCode, names)],
              ['Indicator', nameOfCode(event.indicatorCode, { codes: names.indicators })],
              ['Event Date', longDay(event.eventDate)],
              ['Region', event.regionCode],
              ['Facility ID', event.facilityId && `${event.facilityId.slice(0, 12)}…`],
            ] as const
          ).map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value || '—'}</dd>
            </div>
          ))}
        </dl>
      ) : (
        <p>{id ? `${id.slice(0, 16)}…` : '—'}</p>
      )}
    </section>
  );
}

const OPTIONS = [
  { value: 'accepted', label: '✓ Accept — Same Patient' },
  { value: 'rejected', label: '✗ Reject — Different Patient' },
] as const;

interface PmiDuplicateReviewModalProps {
  item: PatientIdentityPair | undefined;
  onClose: () => void;
  onResolve?: () => void;
}

/** Whether two events tell of one patient: the patients stand above them, since the events alone can't answer that. */
export function PmiDuplicateReviewModal({ item, ...props }: PmiDuplicateReviewModalProps) {
  return item ? <Review key={item._id} item={item} {...props} /> : null;
}

function Review({ item, onClose, onResolve }: PmiDuplicateReviewModalProps & { item: PatientIdentityPair }) {
  const [decision, setDecision] = useState<'accepted' | 'rejected'>();
  const [note, setNote] = useState('');
  const saving = useDecision(item, { pause: 700, failed: 'Failed to save decision', onClose, onResolve });
  const [a, b] = [sideName(item.patientA), sideName(item.patientB)];
  return (
    <Dialog
      title="PMI Duplicate Review"
      size={840}
      onClose={onClose}
      busy={saving.running !== undefined}
      unsaved={note.trim() !== '' && !saving.isDone}
      foot={leave => (
        <div className="sd-foot">
          <span>
            {decision === 'accepted' && (
              <>
                <b>{a}</b> and <b>{b}</b> become one patient. Nothing here undoes it.
              </>
            )}
            {decision === 'rejected' && 'They stay two patients, and both count.'}
            {!decision && 'Choose one of the two below the note.'}
          </span>
          <Button variant="default" onClick={leave}>
            Cancel
          </Button>
          <Button
            color={decision === 'accepted' ? 'red' : undefined}
            disabled={!decision || saving.running !== undefined || saving.isDone}
            onClick={() => decision && void saving.decide('decision', { decision, note: note || undefined })}
          >
            {saving.running ? 'Saving…' : 'Submit Decision'}
          </Button>
        </div>
      )}
    >
      <div className="sd-head">
        <Tag color={classColor(item.matchClass)}>{capital(item.matchClass)} Match</Tag>
        <span>
          <Tag color={scoreColor(item.score)}>{scoreText(item.score)}</Tag> similarity score
        </span>
        <span>Detected {longDay(item.createdAt)}</span>
      </div>
      <PairComparison pair={item} />
      <div className="sa-events">
        <EventCard title="SOURCE EVENT" event={item.sourceEvent} id={item.sourceEventId} />
        <span aria-hidden>↔</span>
        <EventCard title="CANDIDATE EVENT" event={item.candidateEvent} id={item.candidateEventId} />
      </div>
      <Textarea
        label="Review Note (optional)"
        placeholder="Add context for this review decision…"
        rows={2}
        value={note}
        onChange={event => setNote(event.currentTarget.value)}
      />
      <DecisionMessage text={saving.message} />
      <Decisions label="Decision" options={OPTIONS} value={decision} onChange={setDecision} />
    </Dialog>
  );
}
