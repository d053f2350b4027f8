/*
 * Shows the billing settings of one facility as rows that are saved separately: currency with tax
 * rate, the discount limit, and the rules for outside invoices. Each part pairs a `useEdits` form,
 * which holds edited values beside saved ones, with a `useSettingSave` callback that writes to the
 * server and then brings the form up to date. Where one request carries more than the user
 * changed, the callback first reads the current state and merges the change into it. Currency and
 * discount start from the `settings` they are given, while the invoice rules are loaded here.
 */
import { Button, type OptionsFilter, Select, Switch, TextInput } from '@mantine/core';
import { type ExternalInvoicePolicy, invoicingService } from '#areas/billing/services/invoicingService';
import { CURRENCY_LIST } from '#core/display/currencies';
import { formatMoney } from '#core/display/money';
import { holdsTyped } from '#core/kit/searchText';
import { writeKey } from '#core/session/sessionKeys';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { useEdits } from '#ui/settings/useEdits';
import { type FacilitySettings, facilitySettingsService } from '../services/facilitySettingsService';
import { NotLoaded, Setting, SettingList, useSettingSave } from './Setting';
import { percentOf } from './settingsRules';

const CURRENCIES = CURRENCY_LIST.map(({ code, symbol }) => ({ value: code, label: `${code} · ${symbol}` }));
/**
 * A code outside the list gives an empty name, so search and option text still work.
 */
const nameOf = (code: string) => CURRENCY_LIST.find(each => each.code === code)?.name ?? '';

/** The field shows the sign, and people look for the name. */
const findCurrencies: OptionsFilter = ({ options, search }) =>
  options.filter(
    each => 'value' in each && holdsTyped(`${each.label} ${nameOf(String(each.value))}`, search),
  );

/**
 * Keeps an unknown value apart from zero: `undefined` gives an empty field, 0 gives "0".
 */
const textOf = (value: number | undefined) => (value === undefined ? '' : String(value));

interface CardProps {
  facilityId: string;
  /**
   * While this is undefined the forms have nothing to edit, and the fields stay disabled.
   */
  settings: FacilitySettings | undefined;
}

function CurrencySetting({ facilityId, settings }: CardProps) {
  const prompt = usePrompt();
  const form = useEdits(settings && { currency: settings.currency, tax: textOf(settings.taxRate) });
  useUnsaved(form.dirty > 0);
  const save = useSettingSave(
    async (currency: string, tax: string) => {
      // Only a number passes here. A blank field, which `DiscountSetting` takes as "no limit", is
      // refused as a tax rate.
      const taxRate = percentOf(tax);
      if (typeof taxRate !== 'number') throw new Error('Tax rate must be between 0 and 100.');
      // One save writes both: what nobody has changed here goes as a colleague has left it.
      const now = await facilitySettingsService.getSettings(facilityId);
      // A field equal to its saved value counts as untouched. If the form was loaded with USD and
      // 10, the user types 12 and a colleague has meanwhile set EUR, then EUR and 12 are sent.
      // Where the server has no value, the one in the form is used.
      const next = {
        currency: currency === form.saved?.currency ? now.currency || currency : currency,
        taxRate: tax === form.saved?.tax ? (now.taxRate ?? taxRate) : taxRate,
      };
      await facilitySettingsService.setBilling(facilityId, next);
      // The local copies follow the server: when `setBilling` fails, the callback ends before
      // these lines and they keep their old values.
      writeKey('velto_currency', next.currency, 'admin');
      writeKey('velto_tax_rate', String(next.taxRate), 'admin');
      const kept = { currency: next.currency, tax: String(next.taxRate) };
      // The form takes what was written, which can differ from what was typed, such as a
      // colleague's currency.
      form.change(kept);
      form.keep(kept);
      return 'Billing settings saved.';
    },
    { failed: 'Failed to save billing settings.' },
  );
  const { edited, saved } = form;
  const submit = async () => {
    if (!edited || !saved) return;
    const { currency, tax } = edited;
    // With an unusable rate the question is skipped and `save.run` reports the error, so nobody
    // confirms a change that cannot be saved.
    const isRead = typeof percentOf(tax) === 'number';
    // An empty saved currency means a first choice, which needs no confirmation.
    const isNewSign = isRead && saved.currency !== '' && currency !== saved.currency;
    // The same sample amount is formatted twice, to show that the number stays and only the
    // currency changes.
    const before = formatMoney(500, { currency: saved.currency });
    const after = formatMoney(500, { currency });
    const isAgreed =
      !isNewSign ||
      (await prompt.confirm({
        title: `Change the currency to ${currency}?`,
        message: `Nothing is converted: amounts that were written before take the new symbol too. An old invoice of ${before} will read ${after}.`,
        confirmLabel: `Change to ${currency}`,
        danger: true,
      }));
    if (isAgreed) await save.run(currency, tax);
  };
  // Any edit also clears the outcome of the last save, which no longer describes what the fields
  // hold.
  const enter = (changes: Partial<{ currency: string; tax: string }>) => {
    form.change(changes);
    save.clear();
  };
  return (
    <Setting name="Currency and tax" hint="Old amounts take the new symbol too" save={save}>
      <form
        noValidate
        onSubmit={event => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          void submit();
        }}
      >
        <Select
          aria-label="Currency"
          w={124}
          searchable
          allowDeselect={false}
          data={CURRENCIES}
          filter={findCurrencies}
          renderOption={({ option }) => `${option.label} · ${nameOf(option.value)}`}
          comboboxProps={{ width: 260, position: 'bottom-end' }}
          disabled={!edited || save.busy}
          value={edited?.currency || null}
          onChange={currency => enter({ currency: currency ?? '' })}
        />
        <TextInput
          aria-label="Tax rate"
          inputMode="decimal"
          w={76}
          rightSection="%"
          disabled={!edited || save.busy}
          value={edited?.tax ?? ''}
          onChange={event => enter({ tax: event.currentTarget.value })}
        />
        <Button type="submit" size="xs" variant="default" disabled={!form.dirty} loading={save.busy}>
          Save
        </Button>
      </form>
    </Setting>
  );
}

/**
 * The request carries this one value, so the current record need not be read before saving.
 */
function DiscountSetting({ facilityId, settings }: CardProps) {
  const form = useEdits(settings && { limit: textOf(settings.discountApprovalThreshold) });
  useUnsaved(form.dirty > 0);
  const save = useSettingSave(
    async (typed: string) => {
      // A number is the limit, `null` a blank field that removes it, and `undefined` an entry that
      // cannot be used. Zero is a real limit, so the checks compare with `undefined` and `null`
      // instead of testing for a falsy value.
      const limit = percentOf(typed);
      if (limit === undefined)
        throw new Error('Enter a percentage between 0 and 100, or leave blank for no limit.');
      await facilitySettingsService.setDiscountLimit(facilityId, limit);
      // `textOf` knows no `null`, so a removed limit is turned into `undefined` and shows as an
      // empty field.
      form.change({ limit: textOf(limit ?? undefined) });
      form.keep({ limit: textOf(limit ?? undefined) });
      return limit === null
        ? 'Discount limit removed (any discount allowed).'
        : `Discounts above ${limit}% now need admin approval.`;
    },
    { failed: 'Failed to save discount threshold.' },
  );
  return (
    <Setting name="Discounts need approval above" hint="Empty: any discount is allowed" save={save}>
      <form
        noValidate
        onSubmit={event => {
          event.preventDefault();
          if (form.dirty && form.edited) void save.run(form.edited.limit);
        }}
      >
        <TextInput
          aria-label="Discount limit"
          inputMode="decimal"
          w={76}
          rightSection="%"
          disabled={!form.edited || save.busy}
          value={form.edited?.limit ?? ''}
          onChange={event => {
            form.change({ limit: event.currentTarget.value });
            save.clear();
          }}
        />
        <Button type="submit" size="xs" variant="default" disabled={!form.dirty} loading={save.busy}>
          Save
        </Button>
      </form>
    </Setting>
  );
}

/** What the desk does with bills that its laboratory or pharmacy has written. */
const MODES = [
  { value: 'operation', label: 'Record payments here' },
  { value: 'view', label: 'Only show them' },
];
/**
 * `as const` keeps `side` a literal type, which lets it index the policy.
 */
const SIDES = [
  { side: 'lab', name: 'Laboratory’s invoices' },
  { side: 'pharmacy', name: 'Pharmacy’s invoices' },
] as const;

/**
 * Has no save button: each choice is written at once, so there are no unsaved edits to guard.
 */
function OutsideInvoices({ facilityId }: { facilityId: string }) {
  const loaded = useLoaded({
    choice: [facilityId],
    load: signal => invoicingService.getExternalInvoicePolicy(facilityId, signal),
    changes: ['external-invoice-policy'],
  });
  const form = useEdits<ExternalInvoicePolicy>(loaded.data);
  const save = useSettingSave(
    async (side: keyof ExternalInvoicePolicy, changes: { enabled?: boolean; mode?: string }) => {
      // One save writes both sides: a colleague may have changed the other one.
      const now = await invoicingService.getExternalInvoicePolicy(facilityId);
      // Turning a side off while its mode is `operation` stores `view`. Turning it on again leaves
      // `view` in place until somebody picks the other mode.
      const { enabled, mode } = { ...now[side], ...changes };
      // Payments for bills that nobody sees here are taken where these were written.
      const next = { ...now, [side]: { enabled, mode: (enabled && mode) || 'view' } };
      await invoicingService.setExternalInvoicePolicy(next);
      form.keep(next);
      return 'External invoice settings saved.';
    },
    { failed: 'Failed to save external invoice settings.' },
  );
  // The controls read the saved policy, which changes only after a successful write, so a failed
  // save leaves them at the earlier choice.
  const known = form.saved;
  // Both sides share one `save`: it is handed to the last row alone, so its outcome is not shown
  // twice, and while it runs the controls of both rows are disabled.
  return SIDES.map(({ side, name }, at) => (
    <Setting
      key={side}
      name={name}
      hint="Among the hospital’s invoices"
      save={at === SIDES.length - 1 ? save : undefined}
      below={
        at === SIDES.length - 1 &&
        !known &&
        !loaded.loading && (
          <NotLoaded of={loaded}>The rules for outside invoices could not be loaded.</NotLoaded>
        )
      }
    >
      <Select
        aria-label={`${name}: what is done here`}
        w={190}
        allowDeselect={false}
        data={MODES}
        disabled={!known?.[side].enabled || save.busy}
        value={known ? known[side].mode || 'view' : null}
        onChange={mode => mode && save.run(side, { mode })}
      />
      <Switch
        aria-label={name}
        checked={known?.[side].enabled ?? false}
        disabled={!known || save.busy}
        onChange={event => save.run(side, { enabled: event.currentTarget.checked })}
      />
    </Setting>
  ));
}

/**
 * The parts share no form, so an invalid tax rate does not stop a new discount limit from being
 * saved.
 */
export const BillingCard = (props: CardProps) => (
  <PageCard title="Billing">
    <SettingList>
      <CurrencySetting {...props} />
      <DiscountSetting {...props} />
      <OutsideInvoices facilityId={props.facilityId} />
    </SettingList>
  </PageCard>
);
