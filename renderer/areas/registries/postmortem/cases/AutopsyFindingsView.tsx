/*
 * Shows the outcome of an examination read-only, reusing the sections of the examination form so
 * that both present the answers alike. Until the status says the findings were submitted, a short
 * notice takes their place. Afterwards come the conclusion, one accordion item for each
 * examination step, and the sign-off with signature, notes and review. Everything is derived from
 * the case passed in; nothing is loaded or saved here.
 */
import { Accordion, Text } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import type { PostmortemCase } from '../../services/postmortem';
import { StackedSections } from '../examination/ExamStep';
import { examinationOf } from '../examination/examinationForm';
import { EXAMINATION_STEPS } from '../examination/examinationTables';
import '../examination/examination.css';

/**
 * The statuses in which findings may be seen. A case returned to the doctor drops out of view
 * again as soon as its status is no longer one of these.
 */
const FINDINGS = ['completed', 'reviewed', 'finalized'];
/**
 * Replaces the label of a step by its id; a step without an entry keeps its own label.
 */
const TITLES: Readonly<Record<string, string>> = { cause: 'Findings & cause of death' };
/**
 * StackedSections wants a binder that returns a change handler for a field. Here both do nothing,
 * which goes with readOnly.
 */
const nothing = () => () => {};

/** What the doctor has found, as it was filled in; only once it was submitted. */
export function AutopsyFindingsView({ found }: { found: PostmortemCase }) {
  // The notice tells a cancelled case from one still awaited. The time of the last draft is added
  // only while the examination is in progress and an update time exists.
  if (!FINDINGS.includes(found.status))
    return (
      <PageCard title="Examination findings">
        <Text size="sm">
          {found.status === 'cancelled'
            ? 'This autopsy was cancelled before the findings were submitted.'
            : "The examining doctor hasn't submitted the findings yet."}
          {found.status === 'in_progress' && found.updatedAt && (
            <Text span c="gray.7">
              {' '}
              Last draft saved {formatDateTime(found.updatedAt, 'short')}.
            </Text>
          )}
        </Text>
      </PageCard>
    );
  // Turns the stored case into the shape the form sections read, the same one for every step
  // below.
  const form = examinationOf(found);
  const summary = asText(found.findings.summary);
  // Takes the latest review: a case that was returned and reviewed again has several such entries,
  // and the first would name the wrong person beside the review date.
  const reviewer = found.history.findLast(({ action }) => action === 'reviewed')?.changedByName;
  // Only the 'cause' step starts open. The signing time falls back to the completion time, and the
  // signature is drawn only if it is an image data URL, so other text never ends up as an image
  // source. The review block appears for a review date or for notes alone, hence the date has its
  // own check inside.
  return (
    <PageCard title="Examination findings">
      <div className="pm-conclusion">
        <b>{found.primaryCauseOfDeath || '—'}</b>
        {found.primaryCauseIcdCode && <Tag color="info">ICD-10 {found.primaryCauseIcdCode}</Tag>}
        <span>Manner: {found.mannerOfDeath || '—'}</span>
        {found.causeChangedByAutopsy && <Tag color="warning">Cause changed by autopsy</Tag>}
        {summary && <p>{summary}</p>}
      </div>
      <Accordion multiple defaultValue={['cause']} mb="md">
        {EXAMINATION_STEPS.map(({ id, label, sections }) => (
          <Accordion.Item key={id} value={id}>
            <Accordion.Control>{TITLES[id] ?? label}</Accordion.Control>
            <Accordion.Panel>
              <StackedSections
                form={form}
                bind={nothing}
                readOnly
                deathRecord={found.deathRecord}
                sections={sections}
              />
            </Accordion.Panel>
          </Accordion.Item>
        ))}
      </Accordion>
      <div className="pm-signoff">
        <div>
          <h4>Signed by</h4>
          {found.assignedDoctorName || '—'}
          <small>{formatDateTime(found.doctorSignedAt || found.completedAt, 'short')}</small>
          {found.doctorSignature.startsWith('data:image') && (
            <img className="pm-signature" src={found.doctorSignature} alt="Doctor's signature" />
          )}
        </div>
        {found.doctorNotes && (
          <div>
            <h4>Doctor's notes</h4>
            {found.doctorNotes}
          </div>
        )}
        {(found.reviewedAt || found.adminNotes) && (
          <div>
            <h4>Admin review</h4>
            {found.reviewedAt && (
              <small>
                Reviewed {formatDateTime(found.reviewedAt, 'short')}
                {reviewer && ` by ${reviewer}`}
                {found.attachedToPatientProfile && ' · attached to patient profile'}
              </small>
            )}
            {found.adminNotes}
          </div>
        )}
      </div>
    </PageCard>
  );
}
