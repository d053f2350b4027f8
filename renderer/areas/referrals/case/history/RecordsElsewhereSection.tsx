/*
 * Lists the other places that hold records of a patient, with a way to ask for them that depends
 * on the kind of place. A facility either shows the state of access or a button that puts it into
 * `asked`, which opens the request modal; a request made there reloads `places`. An external place
 * has no such exchange, so its button runs `letter`, which fetches a PDF and saves it for the
 * patient to carry.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { saveFile } from '#ui/files/saveFile';
import { facilityLevelLabel } from '../../composer/destinationRules';
import { dataSharingService, type RecordLocation } from '../../services/dataSharingService';
import { referralsService } from '../../services/referralsService';
import { dotted } from '../../shared/joinedText';
import { RecordsRequestModal } from '../../sharing/RecordsRequestModal';
import { accessStateLabel, monthText, recordCountsText, recordDateRange } from '../../sharing/recordAccess';
import { CaseSection } from '../CaseSection';
import { fileNamePart } from '../documents/documentRules';

interface RecordsElsewhereSectionProps {
  patientId: string;
  patientName?: string;
  referralId?: string;
  /** Said where there are none; else nothing is drawn then. */
  none?: string;
}

/** Where else the patient has records, and the ways to get them. */
export function RecordsElsewhereSection({
  patientId,
  patientName,
  referralId,
  none,
}: RecordsElsewhereSectionProps) {
  // Also serves as the open flag of the modal: `undefined` means closed, and a chosen place
  // supplies the facility id and name the modal starts with.
  const [asked, ask] = useState<RecordLocation>();
  const places = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => dataSharingService.getRecordLocations(patientId, signal),
    changes: ['data-sharing'],
  });
  const [isSaved, setIsSaved] = useState(false);
  const letter = useAction(
    async (toName: string) => {
      // Taken back before each run, or the "Letter saved" of an earlier letter would stand beside
      // one that is still being prepared or has failed.
      setIsSaved(false);
      // An absent or empty `referralId` spreads to nothing, so the request then has no such key at
      // all.
      const content = await referralsService.getRecordsRequestLetterBlob({
        patientId,
        toName,
        ...(referralId && { referralId }),
      });
      // The outcome of `saveFile` is returned as the result of the action because `setIsSaved` is
      // its `onDone` and decides whether the hint under the list appears.
      return saveFile({ name: `records-request-${fileNamePart(toName)}.pdf`, content });
    },
    { done: false, failed: 'Could not prepare the letter.', onDone: setIsSaved },
  );
  // Both lists fall back to empty arrays, so the count and the two maps below work before anything
  // has loaded.
  const { facilities = [], external = [] } = places.data ?? {};
  // `places.data` is tested first so that a load still running or failed keeps the section, where
  // `Loaded` can report it. Only an answer with 0 + 0 places leads to the `none` text or to
  // nothing. The return stands below the hooks because React needs them to run in the same order
  // on every render.
  if (places.data && facilities.length + external.length === 0)
    return none ? <p className="rf-hint">{none}</p> : null;
  return (
    <CaseSection title="Records elsewhere">
      <p>
        Other places this patient has records. Only dates and counts are shown until the records are shared
        with you.
      </p>
      <Loaded from={places} failed="Where else the patient has records could not be loaded.">
        {() => (
          <ul className="rf-places">
            {facilities.map(place => {
              // A label here takes the place of the request button, so a facility with a known
              // state of access cannot be asked again from this list.
              const access = accessStateLabel(place.access);
              // `||` binds tighter than `?:`, so either a level label or a tier is enough to ask
              // for the text; with neither, the name stands alone.
              const level = place.levelLabel || place.tier ? facilityLevelLabel(place) : '';
              return (
                <li key={place.facilityId} className="rf-place">
                  <div>
                    <b>{dotted(place.name, level)}</b>
                    <span className="rf-second">
                      {dotted(recordDateRange(place.firstAt, place.lastAt), recordCountsText(place.sections))}
                    </span>
                  </div>
                  {access ? (
                    <Text size="sm" fw={600} pr="sm">
                      {access}
                    </Text>
                  ) : (
                    <Button size="xs" variant="default" mr="sm" onClick={() => ask(place)}>
                      Request records
                    </Button>
                  )}
                </li>
              );
            })}
            {external.map(({ name = '', lastReferredAt }) => (
              <li key={`${name} ${lastReferredAt}`} className="rf-place">
                <div>
                  <b>{name} · outside Velto</b>
                  <span className="rf-second">
                    Referred there{lastReferredAt && ` (last ${monthText(lastReferredAt)})`} — its records are
                    not in Velto.
                  </span>
                </div>
                <Button
                  size="xs"
                  variant="default"
                  mr="sm"
                  disabled={letter.busy}
                  onClick={() => letter.run(name)}
                >
                  {letter.running?.[0] === name ? 'Preparing…' : 'Records-request letter'}
                </Button>
              </li>
            ))}
          </ul>
        )}
      </Loaded>
      <ActionError of={letter} mt="sm" mb={0} />
      {isSaved && (
        <p className="rf-hint" role="status">
          Letter saved. The patient signs it and takes it to the facility.
        </p>
      )}
      <RecordsRequestModal
        isOpen={asked !== undefined}
        onClose={() => ask(undefined)}
        patientId={patientId}
        patientName={patientName}
        referralId={referralId}
        defaultFacilityId={asked?.facilityId}
        defaultFacilityName={asked?.name}
        onRequested={places.reload}
      />
    </CaseSection>
  );
}
