import { Button, Checkbox, Select, Stack, Table, Text, TextInput } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { hasUnsaved } from '#ui/dialogs/unsaved';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { PageHeader } from '#ui/page/PageHeader';
import type { ScreenProps } from '#ui/shell/screen';
import type { ResearchSettings as Settings } from '../services/researchRecords';
import { RESEARCH_RIGHTS, RESEARCH_ROLE_LABELS, type ResearchRole } from '../services/researchRules';
import { researchService } from '../services/researchService';
import { useResearch } from '../shared/researchProfile';
import { HOURS, toLocalHour, toUtcHour } from './nightlyHour';

const ROLES = Object.entries(RESEARCH_ROLE_LABELS) as [ResearchRole, string][];

/** The unit's rules. They are applied by the server, and changed by its administrator. */
export function ResearchSettings({ onNavigate }: ScreenProps) {
  const settings = useLoaded({ load: researchService.settings });
  // After a save the form begins anew with what the server kept.
  const [saved, setSaved] = useState<{ kept: Settings; at: number }>();
  return (
    <Loaded from={settings} failed="The research settings could not be loaded.">
      {first => (
        <Fields
          key={saved?.at}
          first={saved?.kept ?? first}
          onSaved={kept => setSaved({ kept, at: Date.now() })}
          onOwn={() => onNavigate('ownSettings')}
        />
      )}
    </Loaded>
  );
}

type Flag = { [Name in keyof Settings]: Settings[Name] extends boolean ? Name : never }[keyof Settings];

interface FieldsProps {
  first: Settings;
  onSaved: (kept: Settings) => void;
  onOwn: () => void;
}

function Fields({ first, onSaved, onOwn }: FieldsProps) {
  const { can } = useResearch();
  const [begin] = useState(first);
  const isReadOnly = !can('editSettings');
  const draft = useDraft({
    first: begin,
    // What a colleague has changed meanwhile is asked about: the whole record is sent.
    meanwhile: { read: () => researchService.settings() },
    save: form => researchService.updateSettings(form),
    done: 'Settings saved.',
    // What was changed while they were being saved stays, for the next press.
    onDone: kept => {
      if (!hasUnsaved()) onSaved(kept);
    },
  });
  const { field, values, change } = draft;
  const tick = (name: Flag, label: string, description?: string) => (
    <Checkbox
      label={label}
      description={description}
      disabled={isReadOnly}
      checked={values[name]}
      onChange={event => change({ [name]: event.currentTarget.checked } as Partial<Settings>)}
    />
  );
  return (
    <form onSubmit={draft.submit} noValidate>
      <PageHeader
        title="Research settings"
        detail="Unit wide rules. Only a unit administrator can change these, and every change is audited."
      >
        <Button variant="default" onClick={() => draft.leave(onOwn)}>
          My own settings
        </Button>
        {!isReadOnly && (
          <Button type="submit" disabled={draft.busy}>
            {draft.busy ? 'Saving…' : 'Save changes'}
          </Button>
        )}
      </PageHeader>
      <ActionError of={draft} />
      <div className="rs-column">
        <PageCard title="Roles and permissions">
          <Text size="sm" mb="sm">
            Set by each person's research role. To change what a role can do, use Access Control in the admin
            dashboard.
          </Text>
          <Table className="rs-matrix" aria-label="Roles and permissions">
            <Table.Thead>
              <Table.Tr>
                <Table.Th>Permission</Table.Th>
                {ROLES.map(([role, label]) => (
                  <Table.Th key={role}>{label}</Table.Th>
                ))}
              </Table.Tr>
            </Table.Thead>
            <Table.Tbody>
              {Object.entries(RESEARCH_RIGHTS).map(([right, { label, roles }]) => (
                <Table.Tr key={right}>
                  <Table.Td>{label}</Table.Td>
                  {ROLES.map(([role]) => (
                    <Table.Td key={role}>
                      {(roles as readonly ResearchRole[]).includes(role) ? (
                        <IconCheck size={16} aria-label="Yes" />
                      ) : (
                        <span role="img" aria-label="No">
                          –
                        </span>
                      )}
                    </Table.Td>
                  ))}
                </Table.Tr>
              ))}
            </Table.Tbody>
          </Table>
        </PageCard>
        <div className="rs-halves">
          <PageCard title="Privacy">
            <Stack>
              <NumberField
                label="Smallest count shown"
                description="Counts under this show as 'Fewer than N' (5 to 50)."
                min={5}
                max={50}
                decimals={0}
                disabled={isReadOnly}
                {...field('smallCountThreshold')}
              />
              <NumberField
                label="Date shift range for exports, days"
                description="Each participant's dates move by a random amount up to this (7 to 730)."
                min={7}
                max={730}
                decimals={0}
                disabled={isReadOnly}
                {...field('dateShiftMaxDays')}
              />
              {tick('requireIdentityReason', 'Ask for a reason before showing an identity')}
              {tick(
                'notifyPiOnRefusedAccess',
                'Flag repeated refused access for the PI',
                'Three refused identity requests in 24 hours are flagged on Research Home and in the audit log.',
              )}
            </Stack>
          </PageCard>
          <PageCard title="Matching">
            <Stack>
              <Select
                label="Nightly rerun time (this computer's time zone)"
                data={HOURS}
                allowDeselect={false}
                disabled={isReadOnly}
                value={String(toLocalHour(values.nightlyRunHourUtc))}
                onChange={hour => hour && change({ nightlyRunHourUtc: toUtcHour(Number(hour)) })}
              />
              {tick(
                'checkOnNewData',
                'Also check when new labs, diagnoses or prescriptions arrive',
                'The trial alert checks the patient live when their chart is opened.',
              )}
              <Text size="sm" c="dimmed">
                Cohort queries run read only with a time limit, on the read replica when your server team has
                configured one.
              </Text>
            </Stack>
          </PageCard>
          <PageCard title="Clinician alerts">
            <Stack>
              {tick('alertsEnabled', 'Allow trial alerts in clinician dashboards')}
              {tick('neverAlertInEmergency', 'Never show in Emergency or during triage')}
              {tick('onlyAlertContactAgreed', 'Only for patients who agreed to research contact')}
              <Select
                label="Most alerts per patient per visit"
                data={['1', '2', '3']}
                allowDeselect={false}
                disabled={isReadOnly}
                value={String(values.maxAlertsPerVisit)}
                onChange={most => most && change({ maxAlertsPerVisit: Number(most) })}
              />
            </Stack>
          </PageCard>
          <PageCard title="Network and registration">
            <Stack>
              {tick(
                'answerRegionQueries',
                'Answer count only feasibility queries from the province or region',
              )}
              {tick('answerNationalQueries', 'Answer national feasibility queries')}
              <TextInput
                label="Data sharing agreement reference"
                description="Needed before this unit can query other sites."
                maxLength={200}
                disabled={isReadOnly}
                {...field('dataSharingAgreementRef')}
              />
              {tick('askAtRegistration', 'Ask about research contact at patient registration')}
            </Stack>
          </PageCard>
        </div>
      </div>
    </form>
  );
}
