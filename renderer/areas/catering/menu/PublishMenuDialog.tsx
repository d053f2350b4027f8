/*
 * Asks for a last confirmation before a week's menu goes to the wards, and shows what that will
 * bring. Two things run side by side: a preview loaded for the week, with changes, gaps and
 * allergy matches, and a small draft that holds who is to be told. Only the draft is sent when
 * publishing, so a preview that is slow or fails does not stand in the way.
 */
import { Alert, Checkbox } from '@mantine/core';
import { counted } from '#core/display/counts';
import { addDaysIso, formatOpsDayMonth } from '#core/display/facilityTime';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { cateringService } from '../services/cateringService';
import { useKitchen } from '../shared/kitchen';
import { DAY_LABELS } from '../vocabulary';
import { gapsInWords } from './menuRules';

interface PublishMenuDialogProps {
  /**
   * The Monday of the week. The date of each change is counted from it: `dayIndex` 3 in the week
   * from 2026-03-02 is 5 March.
   */
  weekStart: string;
  reload: { reload: () => Promise<void> };
  onClose: () => void;
}

/** What publishing a week does, and who is told. */
export function PublishMenuDialog({ weekStart, reload, onClose }: PublishMenuDialogProps) {
  const { settings } = useKitchen();
  // Decides both how the email box starts and whether it can be used. Without an address it starts
  // unticked and disabled, so the form cannot ask for an email that has nobody to go to.
  const hasManagers = settings.emails.nurseManagers.length > 0;
  // Loaded again when the week changes. Until it arrives the subtitle names only the week, without
  // a number of meals. Each of its three notices is left out when it has nothing to report, so a
  // complete week without changes or matches shows just the boxes.
  const preview = useLoaded({
    choice: [weekStart],
    load: signal => cateringService.publishPreview(weekStart, signal),
  });
  // There is no `check`, because any mix of the two boxes is valid: a menu can be published
  // without telling anyone.
  const draft = useDraft({
    first: { notifyNurses: true, emailManagers: hasManagers },
    // `told` holds just the two answers; the week comes from the props, since it cannot be changed
    // in this form.
    save: told => cateringService.publish(weekStart, told),
    done: 'Menu published to the wards.',
    reload,
    onDone: onClose,
  });
  return (
    <FormDialog
      title="Publish menu to the wards"
      sub={`Week of ${formatOpsDayMonth(weekStart)}. ${preview.data ? `${preview.data.meals} meals.` : ''}`}
      draft={draft}
      submit="Publish"
      onClose={onClose}
    >
      <Loaded
        from={preview}
        failed="What this would do could not be loaded. The menu can be published anyway."
      >
        {({ changes, gaps, patientsWithAllergyMatches }) => (
          <>
            {changes.length > 0 && (
              <section className="ml-history">
                <h3>What changes from the cycle</h3>
                <ul>
                  {changes.map(({ dayIndex, meal, from, to }) => (
                    <li key={`${dayIndex} ${meal} ${to}`}>
                      <div>
                        <b>
                          {DAY_LABELS[dayIndex]} {formatOpsDayMonth(addDaysIso(weekStart, dayIndex))}, {meal}
                        </b>{' '}
                        {from || 'nothing'} to {to}
                      </div>
                    </li>
                  ))}
                </ul>
              </section>
            )}
            {gaps.length > 0 && (
              <Alert color="warning" mt="sm">
                <b>{gapsInWords(gaps)}</b> Nurses will see "Ask catering" for those patients. You can publish
                and add them later.
              </Alert>
            )}
            {patientsWithAllergyMatches > 0 && (
              <Alert color="critical" mt="sm">
                <b>Allergy check:</b>{' '}
                {counted(
                  patientsWithAllergyMatches,
                  'patient now on the wards has',
                  'patients now on the wards have',
                )}{' '}
                an allergy that matches a dish this week. They will be flagged on the day.
              </Alert>
            )}
          </>
        )}
      </Loaded>
      <div className="ml-fields">
        <Checkbox label="Tell nurses on every ward" {...draft.tick('notifyNurses')} />
        <Checkbox
          label={`Email the printable menu to nurse unit managers${hasManagers ? '' : ' (add their emails in Settings)'}`}
          disabled={!hasManagers}
          {...draft.tick('emailManagers')}
        />
        <p className="ml-quiet">
          Published menus can still be changed. Every change after publishing is shown on the wards as
          changed.
        </p>
      </div>
    </FormDialog>
  );
}
