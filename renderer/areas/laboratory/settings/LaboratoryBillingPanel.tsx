import { Button, Group, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { CURRENCY_OPTIONS } from '#core/display/currencies';
import { isRecord } from '#core/kit/answers';
import { lisAuthService } from '#core/lab/labSignIn';
import { writeKey } from '#core/session/sessionKeys';
import { LoadFailed, Oldness } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { NumberText } from '#ui/inputs/NumberText';
import { PageCard } from '#ui/page/PageCard';
import { SettingsOutcome } from '#ui/settings/SettingsOutcome';
import type { OnBar } from '#ui/settings/useSettingsBar';
import { useSettingsForm } from '#ui/settings/useSettingsForm';
import type { Navigate } from '#ui/shell/views';
import { LAB_TYPES } from '../vocabulary';
import { type LaboratoryForm, laboratoryBody, laboratoryOf, laboratoryProblem } from './settingsRules';
import './settings.css';

interface LaboratoryBillingPanelProps {
  onBar?: OnBar;
  onNavigate: Navigate;
}

/** What reports and invoices say of the laboratory itself. */
export function LaboratoryBillingPanel({ onBar, onNavigate }: LaboratoryBillingPanelProps) {
  const loaded = useLoaded({ load: async () => laboratoryOf(await lisAuthService.getLaboratoryInfo()) });
  const form = useSettingsForm<LaboratoryForm>({
    onBar,
    loaded,
    form: loaded.data?.form,
    save: async sent => {
      const problem = laboratoryProblem(sent);
      if (problem) throw new Error(problem);
      const body = laboratoryBody(sent, form.saved ?? sent);
      const answer = await lisAuthService.updateLaboratory(loaded.data?.id ?? '', body);
      const kept = { ...sent, name: sent.name.trim(), taxRate: String(body.taxRate) };
      // Amounts on this page are written in it from now on, unless the change only waits here.
      if (!isRecord(answer) || answer._isLocal !== true) {
        writeKey('velto_currency', kept.currency, 'laboratory');
        writeKey('velto_tax_rate', kept.taxRate, 'laboratory');
      }
      return kept;
    },
    failed: 'Failed to save laboratory settings.',
  });
  if (loaded.loading) return <Text role="status">Loading laboratory details…</Text>;
  const { edited } = form;
  if (!edited) {
    return (
      <LoadFailed error={loaded.error} what="Failed to load laboratory details." onRetry={loaded.reload} />
    );
  }
  const field = (name: keyof LaboratoryForm, label: string) => ({
    label,
    value: edited[name],
    disabled: form.locked,
    onChange: (event: { currentTarget: { value: string } }) =>
      form.change({ [name]: event.currentTarget.value }),
  });
  const choice = (name: 'type' | 'currency', label: string) => ({
    label,
    value: edited[name] || null,
    disabled: form.locked,
    onChange: (value: string | null) => form.change({ [name]: value ?? '' }),
  });
  return (
    <div className="us-cards">
      <PageCard title="Laboratory">
        <Text size="sm" c="dimmed" mb="md">
          Your laboratory’s identity and contact details, shown on reports and to referring facilities.
        </Text>
        <Oldness from={loaded} />
        <SimpleGrid cols={{ base: 1, '560px': 2 }} type="container" spacing="md">
          <TextInput {...field('name', 'Laboratory name')} />
          <TextInput {...field('licenseNumber', 'License number')} />
          <Select {...choice('type', 'Type')} placeholder="—" clearable data={LAB_TYPES} />
          <TextInput {...field('website', 'Website')} placeholder="https://" />
          <TextInput {...field('phone', 'Phone')} type="tel" />
          <TextInput {...field('email', 'Email')} type="email" />
          <TextInput {...field('address', 'Address')} className="lset-wide" />
        </SimpleGrid>
      </PageCard>
      <PageCard title="Billing">
        <Text size="sm" c="dimmed" mb="md">
          Currency and tax applied to invoices this laboratory issues.
        </Text>
        <SimpleGrid cols={{ base: 1, '560px': 2 }} type="container" spacing="md">
          <Select
            {...choice('currency', 'Currency')}
            searchable
            allowDeselect={false}
            data={CURRENCY_OPTIONS}
          />
          <NumberText
            {...field('taxRate', 'Default tax rate (%)')}
            onChange={taxRate => form.change({ taxRate })}
          />
        </SimpleGrid>
        <Group justify="space-between" mt="lg" pt="md" className="lset-more">
          <div>
            <strong>Email notifications</strong>
            <small>Choose which lab emails (results, critical alerts, summaries) are sent.</small>
          </div>
          <Button variant="default" onClick={() => onNavigate('lab-email-settings')}>
            Open email settings
          </Button>
        </Group>
        <SettingsOutcome
          of={form}
          failed="Failed to load laboratory details."
          saved="Laboratory settings saved."
        />
      </PageCard>
    </div>
  );
}
