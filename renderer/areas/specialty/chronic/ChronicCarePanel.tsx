/*
 * Shows one patient's chronic care record under four tabs and swaps the whole of it for the review
 * form while a review is being written. Two loads feed it: the register, which joins the catalogue
 * and the patient, and the trends, which the summary draws on. The draft of the review lives here
 * and not in the form, so that opening, saving and cancelling are all decided in one place. A
 * successful save forgets the kept typing, closes the form and tells the parent, and both loads
 * are fetched again.
 */
import { Button, Stack } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { formatDay } from '#core/kit/dates';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { forgetTyping, keptTyping } from '#ui/dialogs/keptTyping';
import { mayLeave } from '#ui/dialogs/unsaved';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { ChronicCareReviewForm } from './ChronicCareReviewForm';
import { ConditionsView } from './ConditionsView';
import { MedicinesView } from './MedicinesView';
import { ncdCatalogueOf, ncdPatientOf, ncdTrendsOf } from './ncdRecords';
import { RecordCheckDialog } from './RecordCheckDialog';
import { ReviewsView } from './ReviewsView';
import { buildChronicCareReview, newReview, type ReviewDraft } from './reviewRules';
import { SummaryView } from './SummaryView';
import './chronic.css';

type View = 'summary' | 'conditions' | 'medicines' | 'reviews';

/** A patient's chronic conditions over the years: how they stand, what is due, and the review of today. */
export function ChronicCarePanel({ departmentId, enrolment, canEdit, onChanged }: SpecialtyPanelProps) {
  // The two ids lead every call about this patient and also tell both loads whose data they hold;
  // as const makes them a pair that can be spread into arguments.
  const of = [departmentId, enrolment._id] as const;
  const register = useSpecialtyLoad(async signal => {
    // Fetched side by side, but they succeed or fail together: conditions and checks of the
    // patient are only codes until the catalogue names them.
    const [catalogue, patient] = await Promise.all([
      departmentWorkspaceService.ncdCatalogue(departmentId, undefined, signal),
      departmentWorkspaceService.ncdPatient(...of, undefined, signal),
    ]);
    return { catalogue: ncdCatalogueOf(catalogue), patient: ncdPatientOf(patient) };
  }, of);
  // Handed to the summary as a load and not as finished data, unlike the register.
  const trends = useSpecialtyLoad(
    async signal => ncdTrendsOf(await departmentWorkspaceService.ncdTrends(...of, undefined, signal)),
    of,
  );
  const [view, setView] = useState<View>('summary');
  // Undefined means that no review is open; any draft, even an untouched one, puts the form in
  // place of the tabs.
  const [review, setReview] = useState<ReviewDraft>();
  // The code of the check whose dialog is open.
  const [check, setCheck] = useState<string>();
  // The enrolment is part of the key, so one patient's kept typing is never offered in another's
  // review.
  const place = `chronic review ${enrolment._id}`;
  // A saved review adds to the history and to the trends, so both are stale afterwards. The views
  // get the same list for their own saves.
  const reload = [register, trends];
  const save = useAction(
    (draft: ReviewDraft) =>
      departmentWorkspaceService.saveChronicCareReview(...of, buildChronicCareReview(draft)),
    {
      reload,
      done: 'Review saved.',
      onDone: () => {
        // Without this, startReview would lay the saved answers over the next new review.
        forgetTyping(place);
        setReview(undefined);
        onChanged();
      },
    },
  );
  const choose = async (next: View) => {
    // The tab stays where it is if somebody chooses to keep what they have typed.
    if (await mayLeave()) setView(next);
  };
  return (
    <Loaded from={register} also={[trends]} failed="The register could not be loaded.">
      {({ catalogue, patient }) => {
        const props = {
          departmentId,
          catalogue,
          patient,
          canEdit,
          reload,
          onChanged,
          enrolmentId: enrolment._id,
        };
        // While a draft exists nothing of the tabs is mounted. The form gets only checks in the
        // state never or due; one with a nextDueAt reads "Due since" with that day, one without
        // reads "Never done".
        if (review)
          return (
            <ChronicCareReviewForm
              place={place}
              patientId={enrolment.patientId}
              dateOfBirth={enrolment.dateOfBirth}
              catalogue={catalogue}
              conditions={patient.conditions}
              reviews={patient.reviews}
              due={patient.bundle.items
                .filter(({ state }) => state === 'never' || state === 'due')
                .map(each => ({
                  check: each.check,
                  detail: each.nextDueAt ? `Due since ${formatDay(each.nextDueAt)}` : 'Never done',
                }))}
              value={review}
              onChange={setReview}
              onSave={() => void save.run(review)}
              onCancel={() => {
                // Otherwise the message of a failed save would greet whoever opens the next
                // review.
                save.clearError();
                setReview(undefined);
              }}
              busy={save.busy}
              failed={<ActionError of={save} />}
            />
          );
        // Relies on the reviews coming newest first; with none, last is undefined and the header
        // says so.
        const [last] = patient.reviews;
        const startReview = async () => {
          // Asked before anything changes, because opening the form removes the current view and
          // whatever is typed in it.
          if (!(await mayLeave())) return;
          // Set already now, so that the list of reviews is what appears once the form closes.
          setView('reviews');
          // Kept typing goes on top of the fresh draft: its answers win, and fields that it lacks
          // keep their starting values. With nothing kept, the spread adds nothing.
          setReview({ ...newReview(patient.reviews), ...keptTyping<ReviewDraft>(place) });
        };
        // The count beside Medicines leaves out those that were stopped, while the other two count
        // their whole lists.
        return (
          <Stack gap="md" align="stretch">
            <div className="nc-views">
              <ViewTabs
                label="Views of the record"
                value={view}
                onChange={choose}
                options={[
                  { value: 'summary', label: 'Summary' },
                  { value: 'conditions', label: 'Conditions', count: patient.conditions.length },
                  {
                    value: 'medicines',
                    label: 'Medicines',
                    count: patient.medications.filter(({ stoppedAt }) => !stoppedAt).length,
                  },
                  { value: 'reviews', label: 'Reviews', count: patient.reviews.length },
                ]}
              />
              <p>
                {last ? (
                  <>
                    Last review <b>{formatDay(last.reviewedAt)}</b>
                    {last.reviewedBy && `, ${last.reviewedBy}`}
                  </>
                ) : (
                  'No review yet'
                )}
                {canEdit && <Button onClick={() => void startReview()}>Record review</Button>}
              </p>
            </div>
            {view === 'summary' && (
              <SummaryView
                enrolment={enrolment}
                catalogue={catalogue}
                patient={patient}
                trends={trends}
                onRecordCheck={canEdit ? setCheck : undefined}
              />
            )}
            {view === 'conditions' && <ConditionsView {...props} onRecordCheck={setCheck} />}
            {view === 'medicines' && <MedicinesView {...props} enrolment={enrolment} />}
            {view === 'reviews' && <ReviewsView catalogue={catalogue} reviews={patient.reviews} />}
            {check !== undefined && (
              <RecordCheckDialog {...props} check={check} onClose={() => setCheck(undefined)} />
            )}
          </Stack>
        );
      }}
    </Loaded>
  );
}
