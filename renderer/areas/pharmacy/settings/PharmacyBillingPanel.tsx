/*
 * Shows two cards with a form each, one for the name and one for currency and tax. Each form has
 * its own draft, so saving one leaves the other alone. A draft starts from the values in the
 * session store, sends its change through the facility service, and then writes the same change
 * back to the store, which the rest of the app reads. The billing card also offers the way to the
 * email settings, but only to a pharmacy without a parent facility.
 */
import { Button, Divider, Group, Select, SimpleGrid, Text, TextInput } from '@mantine/core';
import { facilitySettingsService } from '#areas/facility/services/facilitySettingsService';
import { CURRENCY_OPTIONS } from '#core/display/currencies';
import { asNumber } from '#core/kit/answers';
import {
  getCurrency,
  getFacilityId,
  getFacilityName,
  getFacilityType,
  getParentFacilityId,
  getTaxRate,
  setFacilityBilling,
  setFacilityName,
} from '#core/session/sessionStore';
import { ActionError } from '#ui/data/ActionError';
import { useDraft } from '#ui/dialogs/useDraft';
import { NumberField } from '#ui/inputs/NumberField';
import { PageCard } from '#ui/page/PageCard';
import type { Navigate } from '#ui/shell/views';
import './settings.css';

/**
 * Read when a save runs, not when the panel is drawn. A missing id throws inside the save, so no
 * request goes out without a facility.
 */
const here = (): string => {
  const id = getFacilityId();
  if (!id) throw new Error('This device does not know which pharmacy it belongs to. Sign in again.');
  return id;
};

/** The pharmacy's name, its currency and its tax. */
export function PharmacyBillingPanel({ onNavigate }: { onNavigate: Navigate }) {
  const name = useDraft({
    first: { name: getFacilityName() ?? '' },
    // A name of spaces alone trims to an empty string and is refused. The save trims as well, so "
    // City " is sent and stored as "City".
    check: form => (form.name.trim() ? {} : { name: 'Pharmacy name is required' }),
    wrong: '',
    save: async form => {
      // The server comes first: if the rename fails, the next line is not reached and the session
      // keeps the old name.
      await facilitySettingsService.rename(here(), form.name.trim());
      setFacilityName(form.name.trim());
    },
    done: 'Pharmacy name updated',
    failed: 'Failed to update name',
  });
  const billing = useDraft({
    first: { currency: getCurrency(), taxRate: getTaxRate() as number | string },
    // Both ends are allowed: 0 and 100 pass, 100.5 does not. Text that gives no number leaves the
    // rate undefined and is refused too.
    check: ({ taxRate }) => {
      const rate = asNumber(taxRate);
      const isFine = rate !== undefined && rate >= 0 && rate <= 100;
      return isFine ? {} : { taxRate: 'Tax rate must be between 0 and 100.' };
    },
    wrong: '',
    save: async ({ currency, taxRate }) => {
      // The form may hold the rate as text. "7.5" becomes 7.5 for the request and again for the
      // session, which changes only after the request has succeeded.
      await facilitySettingsService.setBilling(here(), { currency, taxRate: Number(taxRate) });
      setFacilityBilling(currency, Number(taxRate));
    },
    done: 'Billing settings saved.',
    failed: 'Failed to save billing settings.',
  });
  // A pharmacy of a hospital gets its e-mails from there.
  const isAlone = getFacilityType() === 'pharmacy' && !getParentFacilityId();
  return (
    <div className="phs-cards">
      <PageCard title="Pharmacy">
        <form onSubmit={name.submit} noValidate>
          <Text size="sm" c="gray.7" mb="md">
            The name shown to patients and on receipts.
          </Text>
          <ActionError of={name} />
          <TextInput label="Pharmacy name" maw={460} mb="md" {...name.field('name')} />
          <Button type="submit" loading={name.busy}>
            Save name
          </Button>
        </form>
      </PageCard>
      <PageCard title="Billing">
        <form onSubmit={billing.submit} noValidate>
          <Text size="sm" c="gray.7" mb="md">
            Currency and tax applied to invoices this pharmacy issues.
          </Text>
          <ActionError of={billing} />
          <SimpleGrid cols={{ base: 1, xs: 2 }} maw={620} mb="md">
            <Select
              label="Currency"
              searchable
              allowDeselect={false}
              data={CURRENCY_OPTIONS}
              {...billing.field('currency')}
            />
            <NumberField label="Default tax rate (%)" min={0} max={100} {...billing.field('taxRate')} />
          </SimpleGrid>
          <Button type="submit" loading={billing.busy}>
            Save billing
          </Button>
        </form>
        {isAlone && (
          <>
            <Divider my="md" />
            <Group justify="space-between">
              <div>
                <Text fw={600}>Email notifications</Text>
                <Text size="sm" c="gray.7">
                  Choose which transactional emails this pharmacy sends.
                </Text>
              </div>
              <Button variant="default" onClick={() => onNavigate('emailSettings')}>
                Open email settings
              </Button>
            </Group>
          </>
        )}
      </PageCard>
    </div>
  );
}
