/*
 * Shows one department's settings in a card and saves what is changed there. The outer component
 * loads them and decides when the form is mounted anew; the inner one holds a draft made from the
 * loaded settings. Data goes down as settings and comes back through the draft's save, while the
 * form reports upwards whether it holds unsaved typing. That report feeds the key the form is
 * mounted under, so loading and typing have to stay linked this way.
 */
import { Button, Checkbox, Group, Select, SimpleGrid, Stack, Text, Title } from '@mantine/core';
import { useEffect } from 'react';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import { useFormKey } from '../record/useFormKey';
import { departmentWorkspaceService } from '../services/departmentWorkspaceService';
import { ED_TARGET_FIELDS } from '../services/edTargets';
import type { DepartmentSettings } from '../services/workspace/settings';
import { type SettingsForm, settingsForm, settingsToSave } from './settingsRules';

interface DepartmentSettingsPanelProps {
  departmentId: string;
  /**
   * Decides which fields the form offers, and goes along to settingsToSave when the form is turned
   * back into settings.
   */
  specialtyModule: string;
}

/** Reminders, approvals and retention: what a department decides for itself. */
export function DepartmentSettingsPanel({ departmentId, specialtyModule }: DepartmentSettingsPanelProps) {
  const settings = useLoaded({
    choice: [departmentId],
    load: signal => departmentWorkspaceService.getSettings(departmentId, signal),
  });
  // Loaded anew after a lost line too: what somebody is typing then stays.
  const [shown, setTyped] = useFormKey(`${departmentId} ${settings.loadedAt}`);
  // The form takes its first values when it is mounted, so fresh settings reach it through a
  // changed `key`: React then drops the old draft and builds a new one. Without the key, newly
  // loaded settings would arrive as a prop beside a draft begun from older ones.
  return (
    <PageCard title="Notifications and retention">
      <Text size="sm" c="dimmed" mb="md">
        Case officers are always reminded the day before a follow-up; missed follow-ups, new high-risk
        patients and access about to end are always notified.
      </Text>
      <Loaded from={settings} failed="The settings could not be loaded.">
        {found => (
          <SettingsFields
            key={shown}
            departmentId={departmentId}
            specialtyModule={specialtyModule}
            settings={found}
            reload={settings.reload}
            onTyped={setTyped}
          />
        )}
      </Loaded>
    </PageCard>
  );
}

interface FieldsProps extends DepartmentSettingsPanelProps {
  settings: DepartmentSettings;
  reload: () => Promise<void>;
  /**
   * Told true while the draft holds unsaved changes, and false once it does not or the form is
   * gone.
   */
  onTyped: (isTyped: boolean) => void;
}

/**
 * The empty value is a choice of its own: the select cannot be cleared, so leaving the matter to
 * the facility needs an entry here.
 */
const MISSING_FORMS = [
  { value: '', label: 'Use the facility setting' },
  { value: 'block', label: 'Block closing until they are filled' },
  { value: 'warn', label: 'Only warn' },
];

function SettingsFields({ departmentId, specialtyModule, settings, reload, onTyped }: FieldsProps) {
  // Picks which of two day limits is on screen: `hiv_care` edits `artLtfuDays`, every other module
  // `defaulterDays`, and never both at once.
  const isArt = specialtyModule === 'hiv_care';
  // The draft works on the form's own shape. settingsForm leads from settings to that shape, and
  // settingsToSave leads back when saving.
  const draft = useDraft<SettingsForm, unknown>({
    first: settingsForm(settings),
    save: form =>
      departmentWorkspaceService.saveSettings(departmentId, settingsToSave(form, specialtyModule)),
    meanwhile: {
      // Asks the server again and converts the answer as `first` does, so both have the same
      // shape.
      read: async () => settingsForm(await departmentWorkspaceService.getSettings(departmentId)),
    },
    // The server may have gone back to a usual value: what it holds is shown.
    reload: { reload },
    done: '✓ Saved',
  });
  const { field, tick } = draft;
  // The cleanup runs before each new report and when the form goes away, so the parent is not left
  // believing in typing that no longer exists. When `unsaved` turns from false to true, the parent
  // hears false and then true. `onTyped` is a dependency, so it should keep its identity between
  // renders, or the report is repeated each time.
  useEffect(() => {
    onTyped(draft.unsaved);
    return () => onTyped(false);
  }, [draft.unsaved, onTyped]);
  // `noValidate` turns off the browser's own checks on submit. The module changes three places:
  // `sti` adds the paper layout, `hiv_care` swaps the day limit, and `emergency` adds the target
  // minutes. The save button stays disabled until something differs.
  return (
    <form onSubmit={draft.submit} noValidate>
      <ActionError of={draft} />
      <Stack gap="md">
        <Checkbox
          label="Text patients a reminder the day before a follow-up"
          description="Patients who opted out are never texted; needs SMS set up."
          {...tick('smsReminders')}
        />
        <Checkbox
          label="Only the head of department accepts or declines consultation requests"
          description="Department Admins and the Super Admin still can; has no effect while no head is set."
          {...tick('headApprovesConsultations')}
        />
        {specialtyModule === 'sti' && (
          <Checkbox
            label="Print the monthly report like the paper form"
            description="Male / Female columns only; transgender clients shown as a footnote."
            {...tick('stiReportPaperLayout')}
          />
        )}
        <Select
          label="Missing required forms"
          description="Applies when this department's patients are discharged, visits are ended, enrolments are closed or follow-ups are marked done."
          w={420}
          data={MISSING_FORMS}
          allowDeselect={false}
          {...field('missingForms')}
        />
        <SimpleGrid cols={{ base: 1, md: 2 }} style={{ alignItems: 'end' }}>
          {isArt ? (
            <NumberField
              label="ART defaulter / lost to follow-up after (days)"
              description="Drives the Defaulters list, overdue notices, reports and the ART board. WHO / PEPFAR: 28 days; some programmes use 90."
              placeholder="28"
              min={1}
              max={365}
              decimals={0}
              {...field('artLtfuDays')}
            />
          ) : (
            <NumberField
              label="Missed follow-up after (days)"
              description="A follow-up that is late by more days makes its patient a defaulter."
              placeholder="7"
              min={1}
              max={365}
              decimals={0}
              {...field('defaulterDays')}
            />
          )}
          <NumberField
            label="Switch off when read-only & idle for (days)"
            description="0 = never. The Super Admin is warned 14 days before; records are always kept."
            placeholder="180"
            min={0}
            max={3650}
            decimals={0}
            {...field('sunsetAfterDays')}
          />
        </SimpleGrid>
        {specialtyModule === 'emergency' && (
          <section aria-label="Emergency targets">
            <Title order={3} mb={4}>
              Emergency targets (minutes)
            </Title>
            <Text size="xs" c="dimmed" mb="xs">
              Blank uses the default: triage 15; levels 0 / 15 / 60 / 120 / 240.
            </Text>
            <SimpleGrid cols={{ base: 2, md: 6 }}>
              {ED_TARGET_FIELDS.map(({ key, label, usual }) => (
                <NumberField
                  key={key}
                  label={label}
                  placeholder={String(usual)}
                  min={0}
                  max={1440}
                  decimals={0}
                  {...field(key)}
                />
              ))}
            </SimpleGrid>
          </section>
        )}
        <Group>
          <Button type="submit" loading={draft.busy} disabled={!draft.unsaved}>
            Save settings
          </Button>
          {draft.unsaved && (
            <Text size="sm" c="dimmed">
              You have unsaved changes
            </Text>
          )}
        </Group>
      </Stack>
    </form>
  );
}
