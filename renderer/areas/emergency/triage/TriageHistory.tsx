/*
 * Shows triages that are already recorded: all of a patient's, the present one of a visit, and
 * what was measured after it. The first two bring their data into the shape of a history entry and
 * hand it to one card, which takes its words from `triageFacts`. Later measurements go another
 * way, through the vital tiles, and carry their own times. Only the timeline loads anything; the
 * other two live from the visit they are given.
 */
import { VitalChip } from '#areas/patients/shared/vitals/VitalsChips';
import { type VitalTile, vitalsSnapshotOf, vitalTilesOf } from '#areas/patients/shared/vitals/vitalSeverity';
import { apiErrorMessage } from '#core/kit/errors';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { type EmergencyVisit, emergencyService, type TriageHistoryEntry } from '../services/emergencyService';
import { groupsOf, isFailureStatus, triageFacts, visitTitle } from './historyRules';
import '../shared/emergency.css';

interface TriageHistoryTimelineProps {
  patientId: string;
  /** Said where the patient has no triage; without it nothing is shown then. */
  emptyText?: string;
  /** Those of one visit alone, beside what else is known of it. */
  visitId?: string;
}

/** Every triage of a patient, newest first, by emergency visit. */
export function TriageHistoryTimeline({ patientId, emptyText, visitId }: TriageHistoryTimelineProps) {
  // Loaded for the whole patient even where one visit is asked for; `visitId` only filters
  // afterwards. Without a patient id nothing is requested.
  const history = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => emergencyService.getTriageHistory(patientId, signal),
    changes: ['emergency'],
  });
  const { data, error } = history;
  const shown = data?.filter(entry => !visitId || entry.emergencyVisitId === visitId);
  // Data is looked at before the error, so a list that is there stays on screen even if an error
  // stands beside it. Neither data, loading nor error, as without a patient id, shows nothing.
  if (!shown) {
    if (history.loading) return <p>Loading triage history…</p>;
    if (!error) return null;
    const failed = 'Triage history could not be loaded.';
    // On a 403 the server's own words are preferred, as they can say why access was refused.
    return <p role="alert">{isFailureStatus(error, 403) ? apiErrorMessage(error, failed) : failed}</p>;
  }
  if (shown.length === 0) return emptyText ? <p>{emptyText}</p> : null;
  // "Latest" compares with the first entry of the unfiltered answer. In the list of an older visit
  // no card gets it, since the patient's newest triage belongs elsewhere. This relies on the
  // answer coming newest first.
  return (
    <section aria-label="Triage history" className="em-history">
      <h4>Triage history ({shown.length})</h4>
      {groupsOf(shown).map(group => (
        <div key={group.key}>
          {!visitId && <p className="em-limits">{visitTitle(group.entries[0]!)}</p>}
          {group.entries.map((entry, index) => (
            <TriageCard
              key={entry.id ?? `${entry.recordedAt} ${index}`}
              entry={entry}
              isLatest={entry === data?.[0]}
            />
          ))}
        </div>
      ))}
    </section>
  );
}

/** The present triage of one visit, as it stands on its record; what only an earlier one has assessed stands under its own time. */
export function TriageVisitSummary({ visit }: { visit: EmergencyVisit }) {
  const { triageTime, triageVitals, triageAssessment, assessedAt, priority, mewsScore } = visit;
  if (!triageTime && !triageVitals && !triageAssessment) return null;
  // Two missing times are equal too and give one card. A triage at 14:00 with an assessment from
  // 10:00 gives two, so the older signs don't pass for new.
  const isOneTriage = assessedAt === triageTime;
  return (
    <>
      <TriageCard
        entry={{
          recordedAt: triageTime,
          vitals: triageVitals,
          triageAssessment: isOneTriage ? triageAssessment : undefined,
          priority,
          mewsScore,
        }}
      />
      {!isOneTriage && <TriageCard entry={{ recordedAt: assessedAt, triageAssessment, priority }} />}
    </>
  );
}

/** Whoever lets somebody go reads how they are now beside how they came: all that the newest triage has not measured. */
export function MeasuredSinceTriage({ visit }: { visit: EmergencyVisit }) {
  const { triageTime, latestVitals, patient, arrivalDate } = visit;
  const snapshot = vitalsSnapshotOf(latestVitals);
  // A reading without a known time becomes an empty text, which the filter below drops: it can't
  // be shown to be newer than the triage.
  const at = ({ series }: VitalTile) => snapshot?.measuredAt?.[series] ?? '';
  // Readings that bear the triage's own time are left out, as they already stand on its card. The
  // rest is sorted by time as text, newest first.
  const since = vitalTilesOf(snapshot, { ...patient, stayBegan: arrivalDate })
    .filter(tile => tile.shown !== undefined && at(tile) && at(tile) !== triageTime)
    .sort((a, b) => at(b).localeCompare(at(a)));
  if (since.length === 0) return null;
  return (
    <article className="em-triage" aria-label="Measured last">
      <header>
        <strong>Measured last</strong>
      </header>
      <div className="em-chips" style={{ marginTop: 6 }}>
        {since.map(tile => (
          <VitalChip key={tile.key} of={tile} />
        ))}
      </div>
    </article>
  );
}

/**
 * Every line but the time and the foot is left out when `triageFacts` has no words for it, so a
 * half-filled entry makes a short card, not one with gaps.
 */
function TriageCard({ entry, isLatest = false }: { entry: TriageHistoryEntry; isLatest?: boolean }) {
  const { time, category, chips, consciousness, signs, complaint, actions, notes, foot } = triageFacts(entry);
  return (
    <article className="em-triage">
      <header>
        <strong>{time}</strong>
        {isLatest && <Tag color="info">Latest</Tag>}
        {category}
      </header>
      <div className="em-chips" style={{ marginTop: 6 }}>
        {[...chips, ...signs].map(text => (
          <Tag key={text}>{text}</Tag>
        ))}
      </div>
      {consciousness && <p>{consciousness}</p>}
      {complaint && <p>“{complaint}”</p>}
      {actions && <p>{actions}</p>}
      {notes && <p>{notes}</p>}
      <footer>{foot}</footer>
    </article>
  );
}
