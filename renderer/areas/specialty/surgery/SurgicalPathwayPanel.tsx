/*
 * Shows what one enrolled patient waits for, together with the theatre cases that no waiting list
 * entry is linked to. Three loads run side by side: the list decides whether the panel appears at
 * all, the catalogue is needed only for adding an entry and for the targets, and the cases can
 * fail without taking the rest down. Adding an entry reloads the list, whereas steps on an entry
 * reload the list and the cases, because they may book or withdraw something in theatre. Both ways
 * end in onChanged for the parent.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { useRosterZone } from '#areas/staff/services/useRosterClock';
import { theatreBookingOf } from '#areas/theatre/services/theatreBooking';
import { whereAndWhen } from '#areas/theatre/shared/caseRules';
import { OperationName } from '#areas/theatre/shared/Operation';
import { BOOKING_STATES } from '#areas/theatre/vocabulary';
import { asNumber, asText, type Fields, listOf } from '#core/kit/answers';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { PageCard } from '#ui/page/PageCard';
import { Row, Rows } from '#ui/page/Rows';
import type { SpecialtyPanelProps } from '../shared/clinicTypes';
import { WITHDRAWALS } from '../shared/theatreRequests';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { ListForSurgeryForm } from './ListForSurgeryForm';
import { SurgicalWaitlist } from './SurgicalWaitlist';
import { surgeryCatalogueOf, waitlistOf } from './waitlistRecords';
import '../shared/clinic-panel.css';
import './surgery.css';

/**
 * Widened to plain strings so that includes accepts whatever reason a booking carries.
 */
const TAKEN_BACK: readonly string[] = Object.values(WITHDRAWALS);

/**
 * Picks the few fields the panel needs out of an untyped answer. An empty patientId is made good
 * further down with the enrolment's own, and an empty officer name makes the listing form fall
 * back to the person entering it.
 */
const pathwayOf = (answer: Fields) => ({
  entries: waitlistOf(answer),
  patientId: asText(answer.patientId),
  defaultDurationMinutes: asNumber(answer.defaultDurationMinutes),
  assignedOfficerName: asText(answer.assignedOfficerName),
});

/** What a patient waits for in theatre. The operation itself is recorded there. */
export function SurgicalPathwayPanel({ departmentId, enrolment, canEdit, onChanged }: SpecialtyPanelProps) {
  // Leads every patient call below and is also handed to two of the loads as what they depend on.
  // "as const" keeps it a pair; as a plain array it could not be spread into separate parameters.
  const of = [departmentId, enrolment._id] as const;
  const list = useSpecialtyLoad(
    async signal =>
      pathwayOf(await departmentWorkspaceService.surgeryPatientWaitlist(...of, undefined, signal)),
    of,
  );
  // Depends on the department alone, since procedures and targets are not asked for by patient.
  // Until it is there the listing button stays disabled and the waiting list works with no
  // targets.
  const catalogue = useSpecialtyLoad(
    async signal =>
      surgeryCatalogueOf(await departmentWorkspaceService.surgeryCatalogue(departmentId, undefined, signal)),
    [departmentId],
  );
  // Brings all the theatre cases in the answer, including those that entries of the waiting list
  // already show. They are sorted out below, once both loads are at hand.
  const cases = useSpecialtyLoad(async signal => {
    const answer = await departmentWorkspaceService.surgeryPatient(...of, undefined, signal);
    return listOf<Fields>(answer.cases).map(theatreBookingOf);
  }, of);
  const zone = useRosterZone();
  const [isListing, setIsListing] = useState(false);
  // Opening the form waits for mayLeave, so a refusal there leaves everything on screen as it was.
  const startListing = async () => {
    if (await mayLeave()) setIsListing(true);
  };
  return (
    <Loaded from={list} failed="The surgical pathway could not be loaded.">
      {({ entries, patientId, defaultDurationMinutes, assignedOfficerName }) => {
        // With entries linked to b1 and cases b1, b2 and b3, where b3 carries one of the clinic's
        // withdrawal reasons, only b2 is left in others. Entries without a booking add an empty
        // value to the set, which matches no case that has an id. Before the cases arrive, others
        // is simply empty.
        const linked = new Set(entries.map(({ theatreBookingId }) => theatreBookingId));
        // What the clinic itself took back was never booked elsewhere.
        const others = (cases.data ?? []).filter(
          ({ _id, cancelledReason }) => !linked.has(_id) && !TAKEN_BACK.includes(cancelledReason),
        );
        // The failure notice for the cases needs both an error and no data. Where a reload fails
        // but earlier cases are still held, their rows stay and no notice appears.
        return (
          <div className="cl-stack">
            <div className="cl-top">
              <div>
                <h2>Surgical pathway</h2>
                <Text size="sm" c="gray.7">
                  Listing a patient here puts them on the department’s waiting list. Requesting a theatre slot
                  sends a booking request to the Operating-Theatre coordinator — the operation itself is
                  recorded in theatre.
                </Text>
              </div>
              {canEdit && !isListing && (
                <Button
                  disabled={!catalogue.data}
                  title={
                    catalogue.error && !catalogue.data ? 'The procedures could not be loaded' : undefined
                  }
                  onClick={() => void startListing()}
                >
                  + List for surgery
                </Button>
              )}
            </div>
            {isListing && catalogue.data && (
              <ListForSurgeryForm
                catalogue={catalogue.data}
                assignedOfficerName={assignedOfficerName}
                add={body => departmentWorkspaceService.addToSurgeryWaitlist(...of, body)}
                onClose={() => setIsListing(false)}
                onListed={() => {
                  // Not awaited, so the form closes without waiting for the fresh list. The cases
                  // are left alone because listing somebody books nothing in theatre.
                  void list.reload();
                  onChanged();
                }}
              />
            )}
            <SurgicalWaitlist
              patient={{ ...enrolment, patientId: patientId || enrolment.patientId }}
              entries={entries}
              targets={catalogue.data?.targets ?? {}}
              canEdit={canEdit}
              defaultDurationMinutes={defaultDurationMinutes}
              update={(entryId, patch) =>
                departmentWorkspaceService.updateSurgeryWaitlist(...of, entryId, patch)
              }
              reload={[list, cases]}
              onChanged={onChanged}
              empty="Not listed for any operation."
            />
            {cases.error !== null && !cases.data && (
              <LoadFailed
                error={cases.error}
                what="Operations that were booked elsewhere could not be loaded."
                onRetry={() => void cases.reload()}
                busy={cases.refreshing}
              />
            )}
            {others.length > 0 && (
              <PageCard title="Other theatre cases" count={others.length} flush>
                <p className="sw-cases">
                  Booked outside this department’s waiting list. Recorded in theatre; shown here for
                  completeness.
                </p>
                <Rows label="Other theatre cases" rows={others} pageSize={6}>
                  {each => (
                    <Row
                      key={each._id}
                      title={<OperationName of={each.procedureNameSnapshot} />}
                      detail={whereAndWhen(each, zone)}
                    >
                      <BOOKING_STATES.Badge of={each.status} />
                    </Row>
                  )}
                </Rows>
              </PageCard>
            )}
          </div>
        );
      }}
    </Loaded>
  );
}
