/*
 * Draws the register of deaths: four count tiles, a searchable table with actions on its rows, and
 * an export for administrators. The rows are fetched together, and tiles, table filters and export
 * then work on that one loaded list through the rules in registerRules. The nurse flag from the
 * rights goes into columns, filters and counts alike, so a tile counts by the same reading that
 * the filter behind it uses. A refused row can be sent again from here; opening a death and its
 * certificate are handed to the caller.
 */
import { Select } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useMemo } from 'react';
import { today } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { useAction } from '#ui/data/useAction';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { saveFile } from '#ui/files/saveFile';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { StatTiles } from '#ui/page/StatTiles';
import { PersonCell } from '#ui/people/PersonCell';
import { CellLines } from '#ui/table/CellLines';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { useRegister } from '#ui/table/useRegister';
import type { DeceasedListRow } from '../../services/death';
import { certificateStateOf, diedText, getBodyCustodyState, isUnregistered } from '../../services/deathRules';
import { sendDeathAgain } from '../../services/refusedDeaths';
import { registryService } from '../../services/registryService';
import { DEATH_LIST_PERIODS } from '../../vocabulary';
import { type DeathRights, MAY_NOT_ISSUE } from '../deathRights';
import { deceasedRegisterCsv } from './deceasedCsv';
import { fitsRegister, isInState, type RegisterFilters, searchedText, WHOLE_REGISTER } from './registerRules';

/**
 * Keyed by the `status` of certificateStateOf; a new status there needs a colour here.
 */
const CERTIFICATE_COLORS = { Issued: 'good', Withheld: 'urgent', Pending: 'warning' };

/**
 * A refused sync comes first and shows its error on hover; only without one is the row left to the
 * pending badge.
 */
function SyncMark({ death }: { death: DeceasedListRow }) {
  if (death._syncFailed)
    return (
      <Tag color="critical" title={death._syncError || 'Sync failed'}>
        Sync Failed
      </Tag>
    );
  return <SyncPendingBadge item={death} label="Offline" />;
}

/**
 * Gives false once one relative is recorded, which React draws as nothing.
 */
const KinMark = ({ death: { nextOfKin } }: { death: DeceasedListRow }) =>
  nextOfKin.length === 0 && (
    <span title="No next of kin recorded">
      <IconAlertTriangle
        size={14}
        className="de-mark"
        aria-label="No next of kin recorded"
        color="var(--mantine-color-orange-7)"
      />
    </span>
  );

/**
 * Built by a function because the certificate and body columns read differently for a nurse, and
 * the certificate cell also needs the staff. `value` is the plain value of a column, `cell` its
 * drawing.
 */
const columnsFor = (isNurse: boolean, staff: readonly object[]): Column<DeceasedListRow>[] => [
  {
    id: 'deceased',
    title: 'Deceased',
    width: 212,
    value: death => death.name,
    cell: death => (
      <PersonCell
        name={death.name}
        picture={death.picture || undefined}
        detail={
          <>
            {death.number || 'No number'} <SyncMark death={death} />
          </>
        }
        isDetailWhole
        mark={<KinMark death={death} />}
      />
    ),
  },
  {
    id: 'died',
    title: 'Date of death, age',
    width: 140,
    // A Date compares by moment, where the written text of diedText would compare by its
    // characters.
    value: death => new Date(death.diedAt),
    // An age of "2 days" for a newborn reads "2 days · newborn"; without an age it is "Age not
    // known · newborn".
    cell: death => (
      <CellLines>
        <span className="de-line">{diedText(death.diedAt)}</span>
        <small>
          {[death.age || 'Age not known', death.isNeonatal && 'newborn'].filter(Boolean).join(' · ')}
        </small>
      </CellLines>
    ),
  },
  {
    id: 'cause',
    title: 'Cause, manner',
    value: death => death.causeText,
    cell: death => (
      <CellLines>
        <span>{death.causeText || 'Not recorded'}</span>
        <small>{death.manner || 'Manner not recorded'}</small>
      </CellLines>
    ),
  },
  {
    id: 'certificate',
    title: 'Certificate',
    width: 118,
    value: death => certificateStateOf(death, { isNurse }).label,
    cell: death => {
      // The staff are passed only for the drawing; the plain value above and the row actions ask
      // without them.
      const { status, label, detail, generateBlockedReason } = certificateStateOf(death, { isNurse, staff });
      // The tag's hover text prefers the reason why no certificate can be generated. The detail is
      // shortened to fit the narrow column: "Pending autopsy PM-7" becomes "PM-7", other texts
      // stay as they are.
      return (
        <CellLines>
          <span>
            <Tag color={CERTIFICATE_COLORS[status]} title={generateBlockedReason ?? label}>
              {status}
            </Tag>
          </span>
          <small>{detail.replace('Pending autopsy PM', 'PM')}</small>
        </CellLines>
      );
    },
  },
  {
    id: 'body',
    title: 'Body',
    width: 108,
    value: death => getBodyCustodyState(death, { isNurse }).status,
    cell: death => {
      const { status, detail } = getBodyCustodyState(death, { isNurse });
      // Release outranks the bay, so a released body is neutral even if a bay is still noted on
      // the row.
      const color = death.isReleased ? 'neutral' : death.morgueBay ? 'info' : 'warning';
      // "Assign Bay" is worded as a task for the desk; a nurse reads the same state as "No bay
      // yet".
      return (
        <CellLines>
          <span>
            <Tag color={color}>{status === 'Assign Bay' && isNurse ? 'No bay yet' : status}</Tag>
          </span>
          <small>{detail}</small>
        </CellLines>
      );
    },
  },
];

/**
 * How the loaded rows are searched and filtered on this side. The filters hold only state and
 * period, so the nurse flag is bound in here.
 */
const hereAt = (isNurse: boolean) => ({
  textOf: searchedText,
  limit: 2000,
  which: 'newest',
  fits: (death: DeceasedListRow, filters: RegisterFilters) => fitsRegister(death, filters, isNurse),
});
/**
 * Both variants are made once, outside the component, so that the hook gets the same object on
 * each render.
 */
const AT_DESK = hereAt(false);
const FOR_NURSES = hereAt(true);

interface DeceasedRegisterProps {
  /**
   * `isNurse` changes wording and counts, `mayIssue` opens the certificate action for deaths
   * without one, and `isAdmin` shows the export.
   */
  rights: DeathRights;
  staff: readonly object[];
  onOpen: (death: DeceasedListRow) => void;
  onCertificate: (death: DeceasedListRow) => void;
}

/** All deaths of the hospital, the latest first. */
export function DeceasedRegister({ rights, staff, onOpen, onCertificate }: DeceasedRegisterProps) {
  const { isNurse } = rights;
  const register = useRegister({
    name: 'deaths',
    // The query is ignored on purpose: the whole list is fetched, and `here` does the searching
    // and filtering.
    load: (_query, signal) => registryService.fetchAllDeathRecords(signal),
    filters: WHOLE_REGISTER,
    size: 25,
    here: isNurse ? FOR_NURSES : AT_DESK,
    changes: ['deaths', 'deceased', 'postmortems', 'morgue-bays'],
  });
  // Keeps the same columns between renders, as long as the caller also passes the same staff
  // array.
  const columns = useMemo(() => columnsFor(isNurse, staff), [isNurse, staff]);
  const all = register.loaded.data?.rows;
  const { period } = register.filters;
  // Narrows to the period once, then counts per state. The empty state lets each row through, so
  // the tiles follow the chosen period but neither the chosen state nor the search text. The count
  // is undefined until rows are loaded.
  const counted = useMemo(() => {
    const inPeriod = all?.filter(death => fitsRegister(death, { state: '', period }));
    return (state: string) => inPeriod?.filter(death => isInState(death, state, isNurse)).length;
  }, [all, period, isNurse]);
  const tile = (label: string, state: string, color?: string) => {
    // Null says that loading failed with nothing to show; undefined says that it is still under
    // way. Rows from an earlier load go on being counted after an error.
    const value = register.loaded.error && !all ? null : counted(state);
    // A count of 0 gets no colour, so a tile warns only when there is something to do.
    return { label, value, color: value ? color : undefined, ...register.tile({ state }) };
  };
  // Exports the full loaded list, not the filtered view, as the button's title promises.
  const save = useAction(
    () =>
      saveFile({
        name: `Deceased_Register_${today()}.csv`,
        content: deceasedRegisterCsv(all ?? [], staff),
      }),
    { done: false, failed: 'The register could not be saved.' },
  );
  // The action's result says whether the bay had to be dropped, and that picks the message.
  const retry = useAction(sendDeathAgain, {
    done: isWithoutBay =>
      isWithoutBay
        ? 'It is sent once more, without the bay: somebody else lies there now'
        : 'It is sent once more',
    reload: register,
  });
  // Retrying needs a failed sync, a death not yet registered and a user who is no nurse. The
  // certificate action needs a registered death: one already issued is offered without the right
  // to issue, while a first issue needs `mayIssue`, or the entry stays disabled with the reason as
  // its hint.
  return (
    <>
      <StatTiles
        flat
        tiles={[
          tile('In the morgue', 'held'),
          tile('Without a bay', 'unplaced', 'warning'),
          tile('Certificate pending', 'pending', 'warning'),
          tile('Certificate withheld', 'withheld', 'urgent'),
        ]}
      />
      <ActionError of={save} />
      <ActionError of={retry} />
      <Register
        of={register}
        label="Deceased register"
        people
        columns={columns}
        search="Name, number or cause"
        failed="The register could not be loaded."
        empty="No death has been registered yet."
        onOpen={onOpen}
        openLabel=""
        actions={death => [
          death._syncFailed &&
            isUnregistered(death) &&
            !isNurse && { label: 'Retry Sync', disabled: retry.busy, onClick: () => retry.run(death) },
          { label: 'View Details', onClick: () => onOpen(death) },
          !isUnregistered(death) && {
            label: 'Death Certificate',
            ...(death.isIssued || rights.mayIssue
              ? {
                  hint: certificateStateOf(death, { isNurse }).generateBlockedReason,
                  disabled: !certificateStateOf(death, { isNurse }).canGenerate,
                }
              : { hint: MAY_NOT_ISSUE, disabled: true }),
            onClick: () => onCertificate(death),
          },
        ]}
        tools={
          rights.isAdmin && (
            <SaveFileButton
              of={save}
              disabled={!all?.length}
              title="Every row of the register, whatever is filtered"
            >
              Export
            </SaveFileButton>
          )
        }
      >
        <Select
          aria-label="Period"
          w={130}
          allowDeselect={false}
          data={DEATH_LIST_PERIODS.options}
          {...register.field('period')}
        />
      </Register>
    </>
  );
}
