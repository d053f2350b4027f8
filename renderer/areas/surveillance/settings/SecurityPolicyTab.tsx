/*
 * Edits the sign-in policy that holds for the whole country and shows the password rules beside
 * it, which cannot be edited here. The loaded policy fills the form; a save first settles it
 * against a fresh reading of the server, then sends the result. The session length is text while
 * it is edited and a number only on its way to the server. Without national scope the inputs are
 * locked.
 */
import { Checkbox, Group, Switch, Text, TextInput } from '@mantine/core';
import { asText } from '#core/kit/answers';
import { inWords } from '#core/kit/words';
import { useLoaded } from '#ui/data/useLoaded';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { FactList } from '#ui/page/FactList';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import { MINISTRY_USER_ROLES } from '../services/ministryRoles';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from '../shared/useGeoScope';
import { type SecurityPolicy, securityPolicyOf, sessionMinutes } from './settingsRules';

/**
 * Only real booleans become Yes or No; a 0 or an empty text goes through asText like the rest.
 */
const shownValue = (value: unknown) => (typeof value === 'boolean' ? (value ? 'Yes' : 'No') : asText(value));

/**
 * Reads the policy again at the moment of saving, for comparison with what the form started from.
 * The noOffline option belongs to this reading alone; the first load of the tab goes without it.
 */
const policyNow = async () =>
  securityPolicyOf(await surveillanceApiClient.getSecurityPolicy({}, { noOffline: true })).policy;
/**
 * Names the fields for settleMeanwhile, with the label under which each part is known. A new field
 * of the policy needs an entry here as well as an input below.
 */
const PARTS: RecordPart<SecurityPolicy>[] = [
  { label: 'OAuth 2', fields: ['oauth2Enabled'] },
  { label: 'Login alerts', fields: ['loginAlertEnabled'] },
  { label: 'Two-step verification', fields: ['require2faRoles'] },
  { label: 'Minutes of a session', fields: ['sessionTtlMinutes'] },
];

/** Saves the whole policy, but what a colleague has changed of it since only with this person's word. */
async function saveSecurityPolicy(
  edited: SecurityPolicy,
  before: SecurityPolicy = edited,
): Promise<SecurityPolicy> {
  // What goes on from here is chosen, not edited, since settling may have decided otherwise for
  // some parts. Where no earlier state is given, before equals edited, so nothing counts as
  // changed by this person.
  const { chosen } = await settleMeanwhile(before, edited, { read: policyNow, parts: PARTS });
  // Worked out once, so that the number sent and the number handed back to the form are the same.
  const minutes = sessionMinutes(chosen.sessionTtlMinutes);
  await surveillanceApiClient.updateSecurityPolicy({ ...chosen, sessionTtlMinutes: minutes });
  // Text again, because the input edits text: what was typed is replaced by the minutes that were
  // really sent, such as the default for an empty field.
  return { ...chosen, sessionTtlMinutes: String(minutes) };
}

/** What everybody who signs in at the surveillance server has to keep to. */
export function SecurityPolicyTab({ onBar }: { onBar: OnBar }) {
  const loaded = useLoaded({
    load: async signal => securityPolicyOf(await surveillanceApiClient.getSecurityPolicy({}, { signal })),
  });
  const form = useSettingsForm<SecurityPolicy>({
    onBar,
    loaded,
    form: loaded.data?.policy,
    failed: 'Failed to save policy',
    // The form is read when a save runs, long after the constant has been assigned, so naming it
    // inside its own options works. The written return type is needed: without it TypeScript would
    // have to infer the type of form from itself.
    save: (edited): Promise<SecurityPolicy> => saveSecurityPolicy(edited, form.saved),
  });
  const { isNationalScope } = useGeoScope();
  const { edited, change } = form;
  // It holds for everybody of the country, so those of a region only read it.
  const locked = form.locked || !isNationalScope;
  // A role that the server has and this list lacks must not get lost with the next save.
  const roles = [...new Set([...MINISTRY_USER_ROLES, ...(edited?.require2faRoles ?? [])])];
  // Empty until the policy has loaded, and also where the server sends no password rules; the
  // second card is then left out.
  const rules = Object.entries(loaded.data?.passwordPolicy ?? {});
  return (
    <>
      <PageCard title="Signing in">
        {!isNationalScope && (
          <Text size="sm" c="gray.7" mb="md">
            This holds for the whole country, and its administrators change it.
          </Text>
        )}
        <Group gap="xl" mb="md">
          <Switch
            label="OAuth 2"
            disabled={locked}
            checked={edited?.oauth2Enabled ?? false}
            onChange={event => change({ oauth2Enabled: event.currentTarget.checked })}
          />
          <Switch
            label="Login alerts"
            disabled={locked}
            checked={edited?.loginAlertEnabled ?? false}
            onChange={event => change({ loginAlertEnabled: event.currentTarget.checked })}
          />
        </Group>
        <Checkbox.Group
          label="Two-step verification is required of"
          value={edited?.require2faRoles ?? []}
          onChange={require2faRoles => change({ require2faRoles })}
        >
          <Group gap="lg" my="xs">
            {roles.map(role => (
              <Checkbox key={role} value={role} label={role} disabled={locked} />
            ))}
          </Group>
        </Checkbox.Group>
        <TextInput
          label="A session ends after"
          description="Minutes; 30 where none are given"
          w={260}
          mt="md"
          disabled={locked}
          value={edited?.sessionTtlMinutes ?? ''}
          onChange={event => change({ sessionTtlMinutes: event.currentTarget.value })}
        />
        <SettingsOutcome
          of={form}
          failed="The security policy could not be loaded."
          saved="Security policy saved"
        />
      </PageCard>
      {rules.length > 0 && (
        <div className="st-next">
          <PageCard title="Password policy">
            <FactList facts={rules.map(([name, value]) => [inWords(name), shownValue(value)])} />
          </PageCard>
        </div>
      )}
    </>
  );
}
