/*
 * Shows the register of places outside the platform and lets a user add, edit, verify or link
 * them. The tab holds which entry is open in which dialog; each dialog runs its own draft and
 * service call, then hands a sentence to onSaved, and the tab shows it and reloads the register.
 * Verifying has no form: it asks for confirmation and runs as a banner action. Editing, linking
 * and verifying are offered only for entries whose country lies within the user's scope, while
 * adding is open to whoever sees the tab.
 */
import { Button, Checkbox, Select, Textarea, TextInput } from '@mantine/core';
import { useMemo, useState } from 'react';
import { type LevelledFacility, type OutsideFacility, outsideFacility } from '#core/access/policyRecords';
import { externalFacilitiesService, levelAuthorityService } from '#core/access/policyServices';
import { inWords, looksLikeEmail } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { useBannerAction } from '#ui/data/banners';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { RecordSearch } from '#ui/inputs/RecordSearch';
import { FactList } from '#ui/page/FactList';
import { ViewTabs } from '#ui/page/ViewTabs';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import type { ConsoleViewProps } from '../levels/LevelAuthorityConsole';
import { governsCountry } from '../levels/levelRules';
import { CountrySelect } from '../shared/CountrySelect';
import { CANONICAL_TIERS, countryLabel, FACILITY_TYPES, OUTSIDE_FACILITY_TYPES } from '../vocabulary';
import {
  buildOutsideFacilityPayload,
  EMPTY_OUTSIDE,
  keptFields,
  type OutsideForm,
  outsideForm,
} from './outsideRules';

/**
 * A function and not a constant, because the place column needs the loaded countries to label a
 * code.
 */
const columnsWith = (countries: ConsoleViewProps['countries']): Column<OutsideFacility>[] => [
  {
    id: 'name',
    title: 'Facility',
    value: row => row.name,
    cell: twoLines(
      ({ name }) => <b>{name}</b>,
      ({ specialties }) => specialties.join(', '),
    ),
  },
  {
    id: 'place',
    title: 'Place',
    // Empty parts and the false of a place that is not overseas are dropped before joining, so no
    // stray separators appear.
    value: ({ region, countryCode, isOverseas }) =>
      [region, countryLabel(countries, countryCode), isOverseas && 'overseas'].filter(Boolean).join(' · '),
  },
  { id: 'type', title: 'Type', value: row => OUTSIDE_FACILITY_TYPES.label(row.facilityType) },
  { id: 'tier', title: 'Tier', value: row => row.estimatedTier, align: 'left' },
  {
    id: 'verified',
    title: 'Verified',
    value: row => row.isVerified,
    // The column's value stays the plain boolean; only the drawn cell turns it into a coloured
    // tag.
    cell: row => (row.isVerified ? <Tag color="good">Verified</Tag> : <Tag color="warning">To verify</Tag>),
  },
  { id: 'linked', title: 'Linked to', value: row => row.linkedFacilityName },
];

interface Filters {
  countryCode: string;
  /**
   * A text and not a boolean, as it is also the value of the view tabs: empty stands for all
   * entries, "false" for those still to verify.
   */
  verified: string;
}
const FILTERS: Filters = { countryCode: '', verified: '' };
const VIEWS = [
  { value: '', label: 'All' },
  { value: 'false', label: 'To verify' },
];

/**
 * Defined outside the component, so useRegister gets the same function at every render. The signal
 * is passed on so that a list request can be aborted.
 */
const load = (query: RegisterQuery<Filters>, signal?: AbortSignal) =>
  externalFacilitiesService.list(query, signal);

/** Places that do not run the system, to which patients are referred all the same. */
export function OutsideFacilitiesTab({ scope, countries, setError, setNotice }: ConsoleViewProps) {
  // Three states in one: undefined keeps the dialog closed, "new" opens it empty, and an entry
  // opens it for editing.
  const [edited, setEdited] = useState<OutsideFacility | 'new'>();
  const [linked, setLinked] = useState<OutsideFacility>();
  const prompt = usePrompt();
  // Kept between renders and built anew only when the countries change.
  const columns = useMemo(() => columnsWith(countries), [countries]);
  const register = useRegister<OutsideFacility, Filters>({ load, filters: FILTERS, ordered: true });
  const verify = useBannerAction(
    { setError, setNotice },
    async ({ _id, name }: OutsideFacility) => {
      // If this call rejects, the line below is not reached and no success is announced.
      await externalFacilitiesService.verify(_id);
      return `${name} is verified: every facility finds it now when it refers a patient.`;
    },
    { reload: register },
  );
  // Stands before verify.run because a verified entry becomes available to every facility; the
  // contact details are laid out so that the user can compare them first.
  const ask = async (entry: OutsideFacility) => {
    const { name, phone, email, address } = entry;
    const agreed = await prompt.confirm({
      title: `Verify ${name}?`,
      message: (
        <>
          <p>Every facility can refer patients there then. Check first that this is where it is reached:</p>
          <FactList
            facts={[
              ['Phone', phone || 'Not given'],
              ['Email', email || 'Not given'],
              ['Address', address || 'Not given', true],
            ]}
          />
        </>
      ),
      confirmLabel: 'Verify',
    });
    // Declining ends here without a call or a banner.
    if (agreed) await verify.run(entry);
  };
  // Tested for each row, since one list can hold countries inside and outside the user's scope. It
  // guards Verify, Edit and Link alike.
  const mayChange = ({ countryCode }: OutsideFacility) => governsCountry(scope, countryCode);
  // Clears an earlier error first, or it would stay beside the notice of a later success.
  const done = (text: string) => {
    setError('');
    setNotice(text);
  };
  return (
    <>
      <Register
        of={register}
        label="Outside facilities"
        search="Search outside facilities"
        columns={columns}
        people
        next={row =>
          mayChange(row) && !row.isVerified
            ? { label: 'Verify', disabled: verify.busy, onClick: () => void ask(row) }
            : undefined
        }
        actions={row => [
          mayChange(row) && { label: 'Edit', onClick: () => setEdited(row) },
          mayChange(row) && { label: 'Link to a facility', onClick: () => setLinked(row) },
        ]}
        tools={<Button onClick={() => setEdited('new')}>Add a facility</Button>}
        failed="The outside facilities could not be loaded."
        empty="No outside facilities yet."
      >
        <ViewTabs
          label="Which"
          value={register.filters.verified}
          onChange={verified => register.set({ verified })}
          options={VIEWS}
        />
        <CountrySelect
          aria-label="Country"
          w={200}
          empty="All countries"
          countries={countries}
          value={register.filters.countryCode}
          onChange={countryCode => register.set({ countryCode })}
        />
      </Register>
      {edited && (
        <OutsideDialog
          entry={edited === 'new' ? undefined : edited}
          scope={scope}
          countries={countries}
          onClose={() => setEdited(undefined)}
          onSaved={text => {
            // The dialog reports before it closes; the reload is not awaited, so closing does not
            // wait for the list.
            done(text);
            void register.reload();
          }}
        />
      )}
      {linked && (
        <LinkDialog
          entry={linked}
          onClose={() => setLinked(undefined)}
          onSaved={text => {
            // Linking changes the "Linked to" column, so the register is read again here too.
            done(text);
            void register.reload();
          }}
        />
      )}
    </>
  );
}

/**
 * Both dialogs call onSaved first and onClose after it, and only once their draft is done.
 */
interface DialogProps {
  onClose: () => void;
  /** Gets what is said of it. */
  onSaved: (said: string) => void;
}

interface OutsideDialogProps extends DialogProps, Pick<ConsoleViewProps, 'scope' | 'countries'> {
  /**
   * Absent when a place is added; its presence selects update over create, the title, and whether
   * a newer state can be read.
   */
  entry?: OutsideFacility;
}

function OutsideDialog({ entry, scope, countries, onClose, onSaved }: OutsideDialogProps) {
  // Splits off the first country to find out whether it is the only one: more is empty for one
  // country and also for none.
  const [onlyCountry, ...more] = scope.countries;
  // The first type is the form, the second what save gives and onDone receives: the names of the
  // fields that the server kept. A new entry starts with the user's country when there is exactly
  // one: ["PG"] gives "PG", while two countries or none give an empty choice.
  const draft = useDraft<OutsideForm, string[]>({
    first: entry
      ? outsideForm(entry)
      : { ...EMPTY_OUTSIDE, countryCode: more.length === 0 ? (onlyCountry ?? '') : '' },
    // Each failing rule adds a message under its field's name, and an empty object means that all
    // is well. A country is demanded only of users without global scope, who could not govern an
    // entry without one; an empty email passes, as it is optional.
    check: ({ name, email, countryCode }) => ({
      ...(name.trim() === '' && { name: 'Enter the name' }),
      ...(!scope.global && !countryCode && { countryCode: 'Choose a country that you govern' }),
      ...(email.trim() !== '' && !looksLikeEmail(email.trim()) && { email: 'This is not an email address' }),
    }),
    // The same body serves both calls. As it leaves out emptied fields, the answer is compared
    // with the form to learn which of them still hold a value.
    save: async form => {
      const body = buildOutsideFacilityPayload(form);
      const answer = entry
        ? await externalFacilitiesService.update(entry._id, body)
        : await externalFacilitiesService.create(body);
      return keptFields(form, outsideFacility.written(answer));
    },
    meanwhile: entry && {
      // Reads the entry as it stands now, through the list: a search by name narrows it to at most
      // 100 rows, and the id picks the right one among places of the same name. If it is not among
      // them the result is undefined. It is turned into a form so that it can be compared with the
      // draft.
      read: async () => {
        const { rows } = await externalFacilitiesService.list({ search: entry.name, limit: 100 });
        const now = rows.find(({ _id }) => _id === entry._id);
        return now && outsideForm(now);
      },
    },
    done: false,
    // An emptied phone that the server still holds gives kept = ["phone"], and the message names
    // it, so the user does not believe that it was removed.
    onDone: kept => {
      const said = `${draft.values.name.trim()} saved.`;
      onSaved(
        kept.length > 0
          ? `${said} The server has kept what was emptied: ${kept.map(inWords).join(', ').toLowerCase()}.`
          : said,
      );
      // Comes last, as closing makes the tab unmount this dialog.
      onClose();
    },
  });
  // Places abroad belong to no country that somebody governs.
  const offered = scope.global ? countries : countries.filter(({ code }) => governsCountry(scope, code));
  // A user with global scope may leave the country empty as "Not known"; others get no such
  // choice, in line with the check above.
  return (
    <FormDialog
      title={entry ? entry.name : 'Add an outside facility'}
      draft={draft}
      submit="Save"
      onClose={onClose}
    >
      <div className="la-stack">
        <TextInput label="Name" withAsterisk data-autofocus {...draft.field('name')} />
        <div className="la-row">
          <CountrySelect
            label="Country"
            countries={offered}
            empty={scope.global ? 'Not known' : undefined}
            error={draft.field('countryCode').error}
            value={draft.values.countryCode}
            onChange={countryCode => draft.change({ countryCode })}
          />
          <TextInput label="Region" className="la-wide" {...draft.field('region')} />
        </div>
        <div className="la-row">
          <Select
            label="Type"
            className="la-wide"
            data={OUTSIDE_FACILITY_TYPES.options}
            clearable
            {...draft.field('facilityType')}
          />
          <Select
            label="Estimated tier"
            className="la-wide"
            data={CANONICAL_TIERS.codes.map(code => ({
              value: String(code),
              label: `${code} — ${CANONICAL_TIERS.label(code)}`,
            }))}
            clearable
            {...draft.field('estimatedTier')}
          />
        </div>
        <Textarea label="Address" autosize {...draft.field('address')} />
        <div className="la-row">
          <TextInput label="Phone" className="la-wide" {...draft.field('phone')} />
          <TextInput label="Email" className="la-wide" {...draft.field('email')} />
        </div>
        <TextInput label="Specialties (comma-separated)" {...draft.field('specialties')} />
        <Checkbox label="Overseas" {...draft.tick('isOverseas')} />
      </div>
    </FormDialog>
  );
}

/**
 * Gives at most 20 matches, so a longer result needs a narrower search. The signal lets a
 * superseded search be aborted.
 */
const findFacilities = async (search: string, signal: AbortSignal) =>
  (await levelAuthorityService.listFacilities({ search, limit: 20 }, signal)).rows;

/**
 * The draft holds the whole chosen facility and not just its id, because the closing message needs
 * its name as well.
 */
function LinkDialog({ entry, onClose, onSaved }: DialogProps & { entry: OutsideFacility }) {
  const draft = useDraft<{ facility: LevelledFacility | null }, unknown>({
    first: { facility: null },
    // The message is keyed by "facility", the same name that the search field is bound to, so it
    // appears there.
    check: ({ facility }) => (facility ? {} : { facility: 'Choose the facility' }),
    // The fallback to an empty id only satisfies the nullable type: the check above already
    // demands a facility.
    save: ({ facility }) => externalFacilitiesService.link(entry._id, facility?._id ?? ''),
    done: false,
    onDone: () => {
      // Reads the name from the draft, as the answer of the link call is not used.
      onSaved(`${entry.name} is linked to ${draft.values.facility?.name}.`);
      onClose();
    },
  });
  return (
    <FormDialog title={`Link ${entry.name}`} draft={draft} submit="Link" onClose={onClose}>
      <p>
        Choose the facility of the platform that is the same place. Referrals there then reach it by
        themselves.
      </p>
      <RecordSearch<LevelledFacility>
        label="Facility"
        required
        what="facilities"
        placeholder="Search by name"
        search={findFacilities}
        itemKey={({ _id }) => _id}
        itemName={({ name }) => name}
        drawItem={({ name, organizationType, countryCode, levelLabel }) => (
          <CellLines>
            <b>{name}</b>
            <small>
              {[FACILITY_TYPES.label(organizationType), countryLabel([], countryCode), levelLabel]
                .filter(Boolean)
                .join(' · ')}
            </small>
          </CellLines>
        )}
        {...draft.field('facility')}
      />
    </FormDialog>
  );
}
