/*
 * Lists the doses of one child and leaves every action to the parent: nothing is loaded or saved
 * here. The chosen view decides the title and what the detail of a row is made of, while the tag
 * of a row comes from its status, worked out on each render from the server's time.
 */
import { Button } from '@mantine/core';
import { nameWithMark } from '#core/display/babies';
import { serverNow } from '#core/http/serverTime';
import { asText } from '#core/kit/answers';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';
import { formatChildAge, getDoseStatus, givenByText, isDoseOpen } from '../services/doseStatus';
import type { DueListGroup } from '../services/immunizationService';
import { NOT_ACCEPTED } from '../services/waitingDoses';
import { doses as doseCount } from './doseSources';
import { doseName } from './giveRules';
import { STATUS_COLORS } from './statusColors';
import { WORKLIST_VIEWS, type WorklistView } from './worklistRows';

interface BabyDosesModalProps {
  group: DueListGroup;
  view: WorklistView;
  canGive: boolean;
  onGive: () => void;
  /**
   * Without this callback the "View plan" button is not shown at all.
   */
  onViewPlan?: () => void;
  onClose: () => void;
}

/** All doses of one child in a list, with what a row has no room for. */
export function BabyDosesModal({ group, view, canGive, onGive, onViewPlan, onClose }: BabyDosesModalProps) {
  const { patient, doses, isDefaulter } = group;
  // Only open doses count for the button, while the line under the title counts all of them. With
  // three doses of which two are open, the button reads "Give (2)"; with one open it is plain
  // "Give".
  const open = doses.filter(isDoseOpen).length;
  // The assertion relies on each view having its entry in WORKLIST_VIEWS; a view added without one
  // would throw here.
  const title = WORKLIST_VIEWS.find(({ id }) => id === view)!.doses;
  return (
    <Dialog
      title={`${nameWithMark(patientName(patient), patient)} — ${title}`}
      sub={
        <>
          {[asText(patient.mrn), formatChildAge(patient.ageInDays), doseCount(doses.length)]
            .filter(Boolean)
            .join(' · ')}{' '}
          {view === 'due' && isDefaulter && <Tag color="critical">Defaulter</Tag>}
        </>
      }
      size={640}
      onClose={onClose}
      foot={
        <>
          {onViewPlan && (
            <Button variant="default" onClick={onViewPlan}>
              View plan
            </Button>
          )}
          {canGive && <Button onClick={onGive}>{open > 1 ? `Give (${open})` : 'Give'}</Button>}
        </>
      }
    >
      <Rows label={title} rows={doses}>
        {dose => {
          const status = getDoseStatus(dose, serverNow());
          const by = givenByText(dose.administeredByName, dose.administeredByRole);
          // Depends on the reason: a dose without one shows no prescriber either, because the
          // falsy value is filtered out of the detail.
          const prescribed =
            dose.prescriptionReason &&
            `Prescribed${dose.prescribedByName && ` by ${dose.prescribedByName}`}: ${dose.prescriptionReason}`;
          // Given doses tell who gave them and from which lot; other views tell why a dose is
          // still waiting. A refusal counts as soon as it is not undefined, even if it holds no
          // text. Falsy parts are dropped before joining, so no stray dots appear between the
          // rest.
          const detail =
            view === 'given'
              ? [by, dose.lotNumber && `lot ${dose.lotNumber}`, dose.givenNotes]
              : [dose.refusal !== undefined && NOT_ACCEPTED, status.detail, prescribed, dose.notes];
          return (
            <Row key={dose._id} title={doseName(dose)} detail={detail.filter(Boolean).join(' · ')}>
              <Tag color={STATUS_COLORS[status.key]}>{status.label}</Tag>
            </Row>
          );
        }}
      </Rows>
    </Dialog>
  );
}
