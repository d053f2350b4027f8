/*
 * Edits purchase approval, priority targets, report addresses and closing rules as one form with
 * one save. `setupForm` turns the stored settings into field values, `problemOf` checks them, and
 * `changedSettings` works out what to send. The small helpers in the component bind fields to the
 * form by name, and each change goes through `form.change`, which takes just the fields that
 * differ.
 */
import { Checkbox, Select, TextInput } from '@mantine/core';
import { useContext } from 'react';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import type { PriorityTarget } from '../services/maintenanceRecords';
import { maintenanceService } from '../services/maintenanceService';
import { MaintenanceStart, useWorkshop } from '../shared/workshop';
import { MAINTENANCE_PRIORITY_LABELS } from '../vocabulary';
import { DurationInput } from './DurationInput';
import { changedSettings, problemOf, type SetupForm, setupForm } from './setupForm';
import '../maintenance.css';

/** Who approves purchases, how soon work is done, and who is written to. */
export function PurchaseApprovalSettings({ onBar }: { onBar: OnBar }) {
  // Has to be rendered below the provider of this context, which the `!` takes for granted.
  const start = useContext(MaintenanceStart)!;
  const { admins, reloadBoot } = useWorkshop();
  // As long as the start data is missing, `form` gets undefined and there is nothing to edit. Once
  // it is there, the stored settings pass through `setupForm`, because the fields hold some values
  // in another form than the server, such as text for the number of quotes.
  const form = useSettingsForm({
    onBar,
    loaded: start,
    form: start.data && setupForm(start.data.settings),
    save: async (edited: SetupForm) => {
      // Checked before the request, so a form with a problem sends nothing at all. The problem's
      // own words become the message of the error.
      const problem = problemOf(edited);
      if (problem) throw new Error(problem);
      // Gets the edited form and the one last saved, to tell what changed. The edited form stands
      // in for the saved one if there is none.
      await maintenanceService.updateSettings(changedSettings(edited, form.saved ?? edited));
      // Other maintenance screens read from the boot data, so it is fetched again once the write
      // is through. If the write fails, this is not reached.
      await reloadBoot();
      return edited;
    },
    failed: 'The settings could not be saved.',
  });
  const shown = form.edited;
  // Built once and used in two places: alone while there is no form, and under the cards
  // afterwards.
  const outcome = (
    <SettingsOutcome of={form} failed="The settings could not be loaded." saved="Changes saved." />
  );
  if (!shown) return outcome;
  // All three come from the edited form, not the saved one. A currency being typed therefore shows
  // at once in the labels of both amounts, and the line under the approvers changes with the first
  // tick.
  const { approverIds, priorities, currency } = shown;
  // Gives a text field its value, lock and change handler. The name serves as the key both for
  // reading and for writing, and the listed names keep a field that is not plain text from being
  // bound this way.
  const text = (name: 'monthly' | 'reminder' | 'copyTo' | 'currency') => ({
    value: shown[name],
    disabled: form.locked,
    // Asks only for the part of the event that it reads.
    onChange: (event: { currentTarget: { value: string } }) =>
      form.change({ [name]: event.currentTarget.value }),
  });
  // The same for number fields. An emptied field gives empty text, which is kept as it is and not
  // turned into 0: no quotes limit is something other than a limit of 0.
  const number = (name: 'approvalLimit' | 'quotesAbove' | 'autoCloseDays') => ({
    value: shown[name],
    disabled: form.locked,
    onChange: (value: number | '') => form.change({ [name]: value }),
  });
  // Makes a new list in which only the row with this key is replaced, and in that row only the
  // given fields. A row with 60 minutes to inspect and 240 to complete, given `{ inspectMins: 30
  // }`, becomes 30 and 240. A cleared duration arrives as undefined and does overwrite the old
  // number.
  const setTarget = (key: string, fields: Partial<PriorityTarget>) =>
    form.change({ priorities: priorities.map(each => (each.key === key ? { ...each, ...fields } : each)) });
  // Ticking an approver adds the id to a copy of the list and unticking filters it out, so the
  // form's own list is not altered in place. The quotes choice needs a translation both ways: the
  // select uses null for "nothing chosen", while the form keeps empty text.
  return (
    <div className="mt-side">
      <PageCard title="Purchase approval">
        <p className="mt-quiet">
          Who approves procurement requests, and how much the Maintenance Supervisor can approve alone.
        </p>
        <div className="mt-form">
          <NumberField
            label={`Supervisor approves up to (${currency})`}
            w={260}
            min={0}
            decimals={2}
            {...number('approvalLimit')}
          />
          <div>
            <b className="mt-label">Above that, approved by</b>
            {admins.map(({ _id, name, role }) => (
              <Checkbox
                key={_id}
                my={6}
                label={`${name}${role && `, ${role}`}`}
                disabled={form.locked}
                checked={approverIds.includes(_id)}
                onChange={event =>
                  form.change({
                    approverIds: event.currentTarget.checked
                      ? [...approverIds, _id]
                      : approverIds.filter(id => id !== _id),
                  })
                }
              />
            ))}
            <p className="mt-quiet">
              {approverIds.length > 0
                ? 'Only the people ticked are asked.'
                : 'Nobody ticked: every Admin at the facility is asked.'}
            </p>
          </div>
          <div className="mt-row">
            <NumberField
              label={`Quotes needed above (${currency})`}
              placeholder="No quotes rule"
              min={0}
              decimals={2}
              {...number('quotesAbove')}
            />
            <Select
              label="How many quotes"
              clearable
              disabled={form.locked}
              data={[1, 2, 3].map(count => ({
                value: String(count),
                label: `${count} quote${count > 1 ? 's' : ''}`,
              }))}
              value={shown.quotesCount || null}
              onChange={quotesCount => form.change({ quotesCount: quotesCount ?? '' })}
            />
          </div>
        </div>
      </PageCard>
      <PageCard title="Priorities and response targets">
        <p className="mt-quiet">
          The requester picks a priority; the Maintenance Supervisor can change it at triage. Reports measure
          against these.
        </p>
        <table className="mt-targets">
          <thead>
            <tr>
              <th>Priority</th>
              <th>Inspect within</th>
              <th>Complete within</th>
              <th>When to use it</th>
            </tr>
          </thead>
          <tbody>
            {priorities.map(({ key, hint, inspectMins, completeMins }) => (
              <tr key={key}>
                <td>{MAINTENANCE_PRIORITY_LABELS.label(key)}</td>
                <td>
                  <DurationInput
                    label={`${key} inspect`}
                    minutes={inspectMins}
                    disabled={form.locked}
                    onChange={minutes => setTarget(key, { inspectMins: minutes })}
                  />
                </td>
                <td>
                  <DurationInput
                    label={`${key} complete`}
                    minutes={completeMins}
                    disabled={form.locked}
                    onChange={minutes => setTarget(key, { completeMins: minutes })}
                  />
                </td>
                <td>
                  <TextInput
                    aria-label={`${key} hint`}
                    disabled={form.locked}
                    value={hint}
                    onChange={event => setTarget(key, { hint: event.currentTarget.value })}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </PageCard>
      <PageCard title="Report emails">
        <p className="mt-quiet">
          The monthly report goes out on the 1st; the procurement reminder every Monday morning. Separate
          addresses with commas.
        </p>
        <div className="mt-row">
          <TextInput label="Monthly report to Management" {...text('monthly')} />
          <TextInput label="Monday procurement reminder" {...text('reminder')} />
          <TextInput label="Copy me on every send" type="email" {...text('copyTo')} />
        </div>
      </PageCard>
      <PageCard title="Closing jobs">
        <p className="mt-quiet">
          After a job is completed the requester is asked to confirm it is fixed. If nobody answers, it closes
          on its own.
        </p>
        <div className="mt-row">
          <NumberField
            label="Close unanswered jobs after"
            unit="days"
            min={1}
            max={30}
            decimals={0}
            {...number('autoCloseDays')}
          />
          <TextInput label="Currency" maxLength={12} {...text('currency')} />
        </div>
      </PageCard>
      {outcome}
    </div>
  );
}
