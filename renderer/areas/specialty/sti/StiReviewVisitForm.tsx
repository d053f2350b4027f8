/*
 * Edits one review visit. The stored answers and diagnoses become one flat set of fields,
 * `useRecordEntry` holds what is typed over them, and the controls read and change that entry by
 * name. `reviewRules` is worked out on each render from the values on the screen and decides which
 * questions, hints and referrals appear. Saving settles the entry against a freshly read visit,
 * splits it into answers and diagnoses again and sends both through the client's shared `writes`.
 * `SignOff` is told whether anything is still unsaved, because a review is signed as it was saved.
 */
import { Alert, Button, Checkbox, Group } from '@mantine/core';
import { useMemo, useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { CreateReferralButton } from '#areas/referrals/shared/CreateReferralButton';
import type { Fields } from '#core/kit/answers';
import type { StiVisit } from '../services/stiRecords';
import {
  ClinicChoice,
  ClinicDateInput,
  ClinicGrid,
  ClinicTextInput,
  ClinicYesNo,
} from '../shared/clinicFields';
import { pickFields } from '../shared/clinicHelpers';
import { STI_REFERRAL_PRESETS } from '../shared/stiClinic';
import { useRecordEntry } from '../shared/useRecordEntry';
import { StiClinicianBooking } from './StiClinicianBooking';
import { SignOff } from './StiSignOff';
import { StiSyndromes } from './StiSyndromes';
import { StiTesting } from './StiTesting';
import { isLocked, StiVisitContext, type StiVisitProps, visitNow } from './stiContext';
import { diagnosesOf, entriesOf, reviewBody, reviewRules, type SyndromeEntries } from './stiWords';

/**
 * These names are picked out of the stored answers to fill the entry. A new control needs its name
 * here as well: `field` would otherwise find no stored value for it and show it empty.
 */
export const STI_REVIEW_FIELDS = [
  ...[
    'visitDate',
    'reviewPresentation',
    'completedMedication',
    'partnerTreated',
    'otherHistory',
    'examFindings',
  ],
  ...[
    'reviewExamNotDone',
    'reviewAssessment',
    'complicationType',
    'coupleCounselling',
    'fertilityCounselling',
  ],
  ...['reviewDate', 'notes'],
];
/**
 * Each name becomes one label with one field for `useRecordEntry`. All diagnoses together are the
 * single field `syndromes`, so they share one label however many are ticked.
 */
const LABELS: Readonly<Record<string, string>> = {
  visitDate: 'Date of review',
  reviewPresentation: 'Current HPI',
  partnerTreated: 'Partner treated?',
  reviewExamNotDone: 'Exam not done',
  reviewAssessment: 'Assessment',
  complicationType: 'Complication',
  reviewDate: 'Next review date',
  syndromes: 'Diagnoses',
};

const PRESENTATIONS = [
  { value: 'symptomatic', label: 'Symptomatic' },
  { value: 'asymptomatic', label: 'Asymptomatic review visit' },
];
/**
 * Has the same keys as `STI_REFERRAL_PRESETS`: one key out of `rules.referrals` finds both the
 * preset and the text of its button.
 */
const REFERRALS = { obgyn: 'Refer to O&G', emergency: 'Refer to Emergency', other: 'Other referral…' };

/**
 * Used for the visit as it was rendered and again for the one read at saving, so that the entry
 * gets both in the same shape.
 */
const reviewOf = ({ answers, diagnoses }: StiVisit): Fields => ({
  ...pickFields(answers, STI_REVIEW_FIELDS),
  syndromes: entriesOf(diagnoses),
});

/** How a client does after the treatment, and what follows from it. */
export function StiReviewVisitForm(props: StiVisitProps) {
  const { client, episode, visit } = props;
  const { departmentId, enrolmentId, catalogue, writes, canEdit } = client;
  // Typing renders the form again but leaves `visit` alone, so the hook keeps getting the same
  // object until another visit comes in.
  const stored = useMemo(() => reviewOf(visit), [visit]);
  const entry = useRecordEntry<Fields>(
    stored,
    Object.entries(LABELS).map(([name, label]) => ({ label, fields: [name] })),
  );
  // The diagnoses are edited by `StiSyndromes` as a set of their own; the rules and `field` work
  // on the plain answers that remain.
  const { syndromes, ...values } = entry.values;
  // Stands outside the entry: ticking it does not count as an unsaved change, and it reaches the
  // record only through `reviewBody` at the next save.
  const [keepOpen, setKeepOpen] = useState(false);
  const locked = isLocked(props);
  // Takes the values on the screen, not the saved ones, so choosing another assessment shows or
  // hides its questions at once.
  const rules = reviewRules(values, episode.sexRecorded);
  // Binds a control to the entry by the name of its answer. It is spread last in the controls, so
  // its value, lock and handler win over props written before it.
  const field = (name: string) => ({
    value: values[name] as never,
    disabled: locked,
    // An emptied input is kept as null: typing "x" into the notes and deleting it gives null, not
    // ''. A "no" stays false, since only the empty text is replaced.
    onChange: (value: unknown) => entry.change({ [name]: value === '' ? null : value }),
  });
  // Reading, settling and updating happen inside one `run`, so a failure in any of them ends the
  // save before the entry is marked as saved.
  const save = async () => {
    const answer = await writes.run(async () => {
      // The visit is read again here, so what was typed is settled against the record of this
      // moment and not of when the form was opened.
      const { syndromes: settled, ...answers } = await entry.settled(async () =>
        reviewOf(await visitNow(props)),
      );
      // The diagnoses go along with every save, even while their section is hidden, so hiding it
      // does not by itself drop them.
      return departmentWorkspaceService.updateStiVisit(departmentId, enrolmentId, visit._id, {
        ...reviewBody(answers, keepOpen),
        diagnoses: diagnosesOf(settled as SyndromeEntries, { isNew: true }),
      });
    });
    // Without an answer the entry is left as it is, and the typed values still count as unsaved.
    if (answer) entry.saved();
  };
  // A visit with a stored diagnosis keeps the section open even if the assessment now chosen asks
  // for none; its treatment would otherwise disappear from the screen.
  const asksDiagnosis = rules.asksDiagnosis || visit.diagnoses.length > 0;
  return (
    <StiVisitContext value={props}>
      <StiTesting {...props} />
      <ClinicGrid>
        <ClinicDateInput label="Date of review" {...field('visitDate')} />
        <ClinicChoice label="Current HPI" options={PRESENTATIONS} {...field('reviewPresentation')} />
        <ClinicYesNo label="Completed medication" {...field('completedMedication')} />
        <ClinicYesNo label="Partner treated?" {...field('partnerTreated')} />
        <ClinicTextInput area label="Other history" {...field('otherHistory')} />
        <ClinicTextInput area label="Exam findings" {...field('examFindings')} />
        <ClinicYesNo label="Exam not done" {...field('reviewExamNotDone')} />
        <ClinicChoice
          wide
          label="Assessment"
          options={catalogue.reviewAssessments}
          {...field('reviewAssessment')}
        />
        {rules.isComplication && (
          <ClinicChoice
            label="Complication"
            options={catalogue.complicationTypes}
            {...field('complicationType')}
          />
        )}
        {rules.asksCouple && <ClinicYesNo label="Couple counselling done" {...field('coupleCounselling')} />}
        {rules.isInfertile && (
          <ClinicYesNo label="Fertility counselling done to couple" {...field('fertilityCounselling')} />
        )}
      </ClinicGrid>
      {rules.isResolved && !locked && (
        <Checkbox
          mt="md"
          label="Keep the episode open (e.g. still waiting to return from ART referral)"
          description="Otherwise the episode is closed as resolved when the review is saved."
          checked={keepOpen}
          onChange={event => setKeepOpen(event.currentTarget.checked)}
        />
      )}
      {rules.hint && (
        <Alert color="blue" mt="md">
          {rules.hint}
        </Alert>
      )}
      {canEdit && !visit.voided && rules.referrals.length > 0 && (
        <Group gap="xs" mt="md">
          {rules.referrals.map(key => (
            <CreateReferralButton
              key={key}
              patient={{ id: client.record.patientId, name: client.name }}
              preset={{
                ...STI_REFERRAL_PRESETS[key],
                fromDepartmentId: departmentId,
                isConfidential: true,
              }}
              label={REFERRALS[key]}
            />
          ))}
        </Group>
      )}
      <StiClinicianBooking {...props} />
      {asksDiagnosis && (
        <section className="st-new" aria-label="New diagnosis / treatment at this review">
          <h4>New diagnosis / treatment at this review</h4>
          <StiSyndromes
            isReview
            entries={syndromes as SyndromeEntries}
            onChange={entries => entry.change({ syndromes: entries })}
          />
        </section>
      )}
      <div style={{ marginTop: 16 }}>
        <ClinicGrid>
          {rules.asksDate && (
            <ClinicDateInput
              label="Next review date"
              min={(values.visitDate as string) || undefined}
              max=""
              {...field('reviewDate')}
            />
          )}
          <ClinicTextInput area label="Notes" {...field('notes')} />
        </ClinicGrid>
      </div>
      <SignOff
        {...props}
        signLabel="Sign review"
        unsaved={entry.isUnsaved}
        problem={visit.reviewAssessment ? undefined : 'Save an assessment first'}
        main={
          !locked && (
            <Button loading={writes.busy} onClick={() => void save()}>
              Save review
            </Button>
          )
        }
      />
    </StiVisitContext>
  );
}
