/*
 * Shows who gets the reports, lets people with the right to decide add recipients, and sends
 * reports out for a period. Loaded recipients and those added on this screen are merged into one
 * list, which feeds the table, the count, the question before sending and the request itself.
 * Adding and scheduling are separate actions, yet they share one message line at the bottom, so
 * each attempt first clears what the other left there. The switch for the person's own
 * notifications depends on the profile and not on the recipients.
 */
import { Button, Checkbox, Group, Select, Stack, Text, TextInput } from '@mantine/core';
import { useState } from 'react';
import { asText, firstOf, inside } from '#core/kit/answers';
import { formatDay, today } from '#core/kit/dates';
import { Below } from '#ui/data/Below';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { type LoadedState, useLoaded } from '#ui/data/useLoaded';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PageCard } from '#ui/page/PageCard';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type ReportRecipient, reportRecipientOf } from '../services/reportRecipient';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { maySurveillance } from '../services/surveillanceRights';
import { AccountSwitch } from './AccountSwitch';
import { distributionPeriod, type OwnProfile, type SettingsMessage } from './settingsRules';

const columns: Column<ReportRecipient>[] = [
  {
    id: 'name',
    title: 'Name',
    value: person => person.name,
    // The badge gets the whole record, while `value` above stays the bare name.
    cell: person => (
      <>
        {person.name} <SyncPendingBadge item={person} />
      </>
    ),
  },
  { id: 'email', title: 'E-mail', value: person => person.email },
  { id: 'roles', title: 'Gets reports', value: person => person.roles.join(', ') },
];
/**
 * Sent and shown as written here, with a capital. The plan below has its own values in small
 * letters, so the two frequencies can't be swapped for each other.
 */
const OFTEN = ['Weekly', 'Monthly'];
const NEW_RECIPIENT = { name: '', email: '', frequency: 'Weekly' };
type NewRecipientForm = typeof NEW_RECIPIENT;
/**
 * The plan starts with one channel, so it can be sent without touching the form.
 */
const FIRST_PLAN = { frequency: 'weekly', channels: ['email'] };
type DistributionSettings = typeof FIRST_PLAN;

/** Who gets the reports, and when they go out. */
export function DistributionTab({ profile }: { profile: LoadedState<OwnProfile> }) {
  // The signal is passed on so that the request can be aborted.
  const recipients = useLoaded({
    load: async signal =>
      reportRecipientOf.list(await surveillanceApiClient.getReportRecipients({}, { signal })),
  });
  // People added since this tab was opened. They stand beside the loaded list, so a new one shows
  // even while the server's list lacks them.
  const [added, setAdded] = useState<ReportRecipient[]>([]);
  const [person, setPerson] = useState<NewRecipientForm>(NEW_RECIPIENT);
  const [plan, setPlan] = useState<DistributionSettings>(FIRST_PLAN);
  const [message, setMessage] = useState<SettingsMessage>();
  const prompt = usePrompt();
  const mayDecide = maySurveillance('decide');

  const known = recipients.data ?? [];
  // Loaded records win over added ones with the same e-mail: with A and B loaded, and B and C
  // added, the list is A, B, C. Without this, somebody would appear twice once the reload brings
  // them, and be sent twice in the request.
  const everybody = [...known, ...added.filter(each => !known.some(({ email }) => email === each.email))];

  // Most messages here are refusals, so the type has to be named for a success alone.
  const say = (text: string, type: SettingsMessage['type'] = 'error') => setMessage({ text, type });
  const add = useAction(
    async (name: string, email: string) => {
      // `person` stays the form as it was for this run, however long the answer takes; further
      // down it is compared with the form of that later moment.
      const { frequency } = person;
      const answer = inside(await surveillanceApiClient.addReportRecipient({ name, email, frequency }));
      const { data } = answer;
      // The server's id may stand in `data` or in the answer itself, as `id` or `_id`, and is
      // looked for in that order. An answer of { data: { _id: 'r7' } } gives 'r7'; with no id in
      // any of the four places, the present time in milliseconds serves, so the row still has one.
      const id =
        asText(firstOf(inside(data).id, inside(data)._id, answer.id, answer._id)) || String(Date.now());
      // Adds to the list as it is now, since it may have grown during the wait.
      setAdded(now => [...now, reportRecipientOf({ id, name, email, frequency })]);
      // Whoever works fast has begun to type the next one.
      setPerson(now => ({
        name: now.name === person.name ? '' : now.name,
        email: now.email === person.email ? '' : now.email,
        frequency: now.frequency === frequency ? NEW_RECIPIENT.frequency : now.frequency,
      }));
    },
    { failed: 'Failed to add recipient', reload: recipients },
  );
  // Recipients and period are worked out when the call is made, from the merged list and today's
  // date. The plan adds frequency and channels.
  const schedule = useAction(
    () =>
      surveillanceApiClient.distributeReports({
        ...plan,
        recipients: everybody.map(({ email }) => email),
        ...distributionPeriod(plan.frequency, today()),
      }),
    {
      done: false,
      failed: 'Failed to schedule distribution',
      onDone: () => say('Distribution scheduled', 'success'),
    },
  );
  // Errors of both actions go as well as the message: `shown` puts them first, so an old failure
  // would hide whatever is said next.
  const clear = () => {
    setMessage(undefined);
    add.clearError();
    schedule.clearError();
  };
  const addRecipient = () => {
    clear();
    // Trimmed before the check, so a name of blanks counts as missing; the trimmed words are also
    // what is sent.
    const [name, email] = [person.name.trim(), person.email.trim()];
    if (!name || !email) say('Name and email are required');
    else void add.run(name, email);
  };
  const askToSchedule = async () => {
    // Somebody without a name is listed by e-mail, so the question leaves no gap where a recipient
    // stands.
    const people = everybody.map(({ name, email }) => name || email).join(', ');
    const agreed = await prompt.confirm({
      title: `Send the ${plan.frequency} reports?`,
      message: `They go to ${people || 'nobody'}. What has been sent can't be called back.`,
      confirmLabel: 'Send',
    });
    // A refusal ends here, with the plan left as it was chosen.
    if (agreed) await schedule.run();
  };
  // A plan without a channel is turned back before the question is asked.
  const scheduleDistribution = () => {
    clear();
    if (plan.channels.length === 0) say('Select at least one channel');
    else void askToSchedule();
  };
  // With both errors present, the one from adding is shown.
  const failed = add.error || schedule.error;
  const shown: SettingsMessage | undefined = failed ? { text: failed, type: 'error' } : message;
  // Comes from the same function as the period in the request, so the dates under the button match
  // what would be sent for this frequency today.
  const { periodStart, periodEnd } = distributionPeriod(plan.frequency, today());

  // Until the recipients have loaded, the count is left out rather than shown as 0, and the
  // schedule button stays disabled: `everybody` would then lack the loaded people, and the reports
  // would go to too few. The table takes `everybody` and not the loaded data, so added people
  // appear in it too. Without the right to decide, the form for adding and the whole distribution
  // card are absent.
  return (
    <Stack gap="md">
      <PageCard title="Notifications">
        {profile.error && !profile.data ? (
          <LoadFailed
            error={profile.error}
            what="Your settings could not be loaded."
            onRetry={profile.reload}
            busy={profile.refreshing}
          />
        ) : (
          <AccountSwitch
            of="notifications"
            profile={profile}
            label="Notifications"
            detail="Tell me of new alerts and reports."
          />
        )}
      </PageCard>
      <PageCard flush title="Recipients of reports" count={recipients.data ? everybody.length : undefined}>
        <Loaded from={recipients} failed="The recipients could not be loaded.">
          {() => (
            <DataTable
              label="Recipients"
              rows={everybody}
              columns={columns}
              empty="Nobody gets reports yet"
            />
          )}
        </Loaded>
        {mayDecide && (
          <Below of={[recipients]}>
            <Group align="flex-end" gap="sm" p="md">
              <TextInput
                label="Name"
                flex={1}
                value={person.name}
                onChange={event => setPerson({ ...person, name: event.currentTarget.value })}
              />
              <TextInput
                label="E-mail"
                type="email"
                flex={1}
                value={person.email}
                onChange={event => setPerson({ ...person, email: event.currentTarget.value })}
              />
              <Select
                label="Gets reports"
                w={130}
                data={OFTEN}
                allowDeselect={false}
                value={person.frequency}
                onChange={frequency => frequency && setPerson({ ...person, frequency })}
              />
              <Button variant="default" loading={add.busy} onClick={addRecipient}>
                Add recipient
              </Button>
            </Group>
          </Below>
        )}
      </PageCard>
      {mayDecide && (
        <Below of={[recipients]}>
          <PageCard title="Distribution">
            <Group align="flex-end" gap="xl">
              <Select
                label="Frequency"
                w={150}
                data={[
                  { value: 'weekly', label: 'Weekly' },
                  { value: 'monthly', label: 'Monthly' },
                ]}
                allowDeselect={false}
                value={plan.frequency}
                onChange={frequency => frequency && setPlan({ ...plan, frequency })}
              />
              <Checkbox.Group value={plan.channels} onChange={channels => setPlan({ ...plan, channels })}>
                <Group gap="lg" pb={8}>
                  <Checkbox value="email" label="E-mail" />
                  <Checkbox value="sms" label="SMS" />
                </Group>
              </Checkbox.Group>
              <Button loading={schedule.busy} disabled={!recipients.data} onClick={scheduleDistribution}>
                Schedule distribution
              </Button>
            </Group>
            <Text size="sm" c="dimmed" mt="sm">
              {formatDay(periodStart)} to {formatDay(periodEnd)}
              {recipients.data &&
                `, to ${everybody.length === 1 ? 'one person' : `all ${everybody.length} people`} above`}
              .
            </Text>
          </PageCard>
        </Below>
      )}
      {shown && (
        <Text
          role={shown.type === 'error' ? 'alert' : 'status'}
          size="sm"
          fw={500}
          c={shown.type === 'error' ? 'red.7' : 'green.8'}
        >
          {shown.text}
        </Text>
      )}
    </Stack>
  );
}
