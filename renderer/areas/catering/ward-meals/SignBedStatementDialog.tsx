/*
 * Shows a nurse the day's bed list for one ward and sends it to catering under their name. The
 * view is copied into state when the dialog opens, and the tiles, the differing beds, the warning
 * and the signed lines are all drawn from that copy. Ticking the checkbox opens the sign button,
 * and the action then sends the lines, reports success and is given the page's reload and the
 * close callback.
 */
import { Alert, Button, Checkbox } from '@mantine/core';
import { useState } from 'react';
import { counted } from '#core/display/counts';
import { formatOpsDateLong } from '#core/display/facilityTime';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import { StatTiles } from '#ui/page/StatTiles';
import { countWardMeals } from '../services/bedMeal';
import type { WardMealsView } from '../services/cateringRecords';
import { cateringService } from '../services/cateringService';
import { DIET_COLORS } from '../vocabulary';
import { dietOfLine, differentBeds, fastOfDay, signedLines } from './wardMealRules';

interface SignBedStatementDialogProps {
  view: WardMealsView;
  userName: string;
  zone: string | undefined;
  /** The facility's day. */
  today: string;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** The day's list, which a nurse has compared with who lies there. */
export function SignBedStatementDialog(props: SignBedStatementDialogProps) {
  // props.view is left out here on purpose of the next step: it serves only as the first value of
  // the state below. Reading it anywhere else would mix a reloaded list with the one the nurse is
  // checking.
  const { userName, zone, today, reload, onClose } = props;
  // What is signed is what was read: a list that moves under the signature would be another one.
  const [view] = useState(props.view);
  // Starts unticked each time the dialog is mounted, so an earlier tick never carries over to a
  // list that was opened anew.
  const [isChecked, setChecked] = useState(false);
  const { ward, date, lines, unconfirmed } = view;
  // The diet split is that of the first meal in the view, or of breakfast if the view has no
  // meals. The Patients tile uses lines.length instead, so the three diet tiles need not add up to
  // it when somebody gets no tray at that meal.
  const count = countWardMeals(lines, view.meals[0]?.meal ?? 'breakfast');
  // Counts patients, not checks: some() stops at the first fasting check, so a patient with two
  // fasting checks adds one.
  const fasting = lines.filter(line => line.checks.some(check => check.fasting)).length;
  const beds = differentBeds(lines);
  // Ward, date and lines come from the same frozen view, so they belong together even if the page
  // has reloaded or the day has changed meanwhile. The day in the footer is the facility's day,
  // passed in separately.
  const sign = useAction(
    () =>
      cateringService.signStatement(
        { wardId: ward.id, date, lines: signedLines(lines) },
        `Bed statement for ${ward.name || 'the ward'}, ${date}`,
      ),
    { done: 'Bed statement signed.', reload, onDone: onClose },
  );
  return (
    <Dialog
      title="Sign bed statement"
      sub={`${ward.name}, ${formatOpsDateLong(date)}. Counts come from the ward census and each patient's diet.`}
      size={720}
      onClose={onClose}
      busy={sign.busy}
      foot={
        <>
          <p className="ml-sign">
            <b>Signed by {userName}</b>
            {formatOpsDateLong(today)}. Velto records your name, the time and this computer.
          </p>
          <Button variant="default" onClick={onClose}>
            Not now
          </Button>
          <Button disabled={!isChecked} loading={sign.busy} onClick={() => sign.run()}>
            Sign and send to catering
          </Button>
        </>
      }
    >
      <ActionError of={sign} />
      <StatTiles
        tiles={[
          { label: 'Patients', value: lines.length },
          { label: 'Normal', value: count.normal },
          { label: 'Light or soft', value: count.soft },
          { label: 'Special', value: count.special },
        ]}
      />
      <section className="ml-history">
        <h3>Beds that need something different · {fasting} fasting</h3>
        {beds.length === 0 && (
          <p className="ml-quiet">Every patient is on a normal diet with no allergies.</p>
        )}
        <ul>
          {beds.map(line => (
            <li key={line.patientId}>
              <div>
                <b>{line.bedLabel}</b> {line.patientName}
              </div>
              <span>
                <Tag color={DIET_COLORS[line.diet]}>{dietOfLine(line)}</Tag>{' '}
                {fastOfDay(line, zone) && <Tag color="info">{fastOfDay(line, zone)}</Tag>}{' '}
                {line.allergies.length > 0 && <Tag color="critical">{line.allergies.join(', ')} allergy</Tag>}
              </span>
            </li>
          ))}
        </ul>
      </section>
      {unconfirmed > 0 && (
        <Alert color="warning" mt="sm">
          {counted(unconfirmed, 'patient has', 'patients have')} no confirmed diet. They are counted as
          normal.
        </Alert>
      )}
      <Checkbox
        mt="md"
        label="I have checked this list against the patients on the ward"
        checked={isChecked}
        onChange={event => setChecked(event.currentTarget.checked)}
      />
      <p className="ml-quiet">
        Covers breakfast, lunch and dinner. Changes after a cut off go to catering as amendments.
      </p>
    </Dialog>
  );
}
