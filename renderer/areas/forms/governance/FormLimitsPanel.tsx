/*
 * Lists facilities with their limits on live forms and on fields per form, and lets one facility
 * at a time be given numbers of its own. The search text is debounced before it reaches the
 * server, and the rows that come back fill the table. Choosing Change opens an editor below that
 * row; a successful save closes it and loads the list again, so that the table shows the limits as
 * the server now has them. Both limit columns share one cell, which sets the number in force
 * beside the level's number and the current use.
 */
import { TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { useState } from 'react';
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { type Banners, useBannerDraft, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { InlineForm } from '#ui/record/InlineForm';
import { CellLines } from '#ui/table/CellLines';
import { twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { customFormsErrorText, customFormsService } from '../services/customFormsService';
import type { FormLimitsRow } from '../services/formGovernance';
import { FIELDS_RANGE, FORMS_RANGE, isLimit, limitOf } from './governanceRules';
import './governance.css';

interface FormLimitRuleCellProps {
  /** The number in force. */
  applies?: number;
  /**
   * The limit that comes with the facility's level; a question mark stands in where it isn't
   * known.
   */
  level?: number;
  /** The facility's own. */
  set?: number;
  /**
   * Left out of the cell when undefined, whereas 0 is shown, as that is a real count.
   */
  inUse?: number;
}

/** A limit, whose it is, and how near the facility comes to it. */
export const FormLimitRuleCell = ({ applies, level, set, inUse }: FormLimitRuleCellProps) => (
  <CellLines>
    <span>
      <b>{applies ?? '?'}</b> {set !== undefined && <Tag color="info">Set here</Tag>}
    </span>
    <small>
      Level: {level ?? '?'}
      {inUse !== undefined && ` · in use: ${inUse}`}
    </small>
  </CellLines>
);

/**
 * Kept outside the component, so the table gets the same array at each render.
 */
const columns: Column<FormLimitsRow>[] = [
  {
    id: 'facility',
    title: 'Facility',
    value: row => row.name,
    cell: twoLines(
      ({ name }) => <b>{name}</b>,
      ({ type, country }) => [inWords(type), country].filter(Boolean).join(' · '),
    ),
  },
  {
    id: 'level',
    title: 'Level',
    // The missing level is tested first, then the label, and the tier number is the last resort:
    // an empty label with tier 3 reads "Tier 3".
    value: ({ hasNoLevel, levelLabel, tier }) => (hasNoLevel ? 'No level' : levelLabel || `Tier ${tier}`),
  },
  {
    id: 'forms',
    title: 'Live forms',
    value: row => row.forms,
    align: 'left',
    // A facility with 12 live forms, a level limit of 10 and its own limit of 30 shows 30 with the
    // "Set here" tag, and below it "Level: 10 · in use: 12".
    cell: row => (
      <FormLimitRuleCell
        applies={row.forms}
        level={row.levelForms}
        set={row.ownForms}
        inUse={row.activeForms}
      />
    ),
  },
  {
    id: 'fields',
    title: 'Fields per form',
    value: row => row.fields,
    align: 'left',
    // This limit holds for each form singly, so the use to compare with it is the size of the
    // largest form, not a sum over all forms.
    cell: row => (
      <FormLimitRuleCell
        applies={row.fields}
        level={row.levelFields}
        set={row.ownFields}
        inUse={row.largestForm}
      />
    ),
  },
];

/** How many forms each facility may have live, and how long they may be. */
export function FormLimitsPanel({ setError, setNotice }: Banners) {
  const [typed, setTyped] = useState('');
  // Follows the box once typing has rested for 300 ms, so that a search isn't sent for each
  // letter. Trimming comes first, so a space added at the end changes nothing.
  const [settled] = useDebouncedValue(typed.trim(), 300);
  // All of them come back at once when the box is emptied.
  const search = typed.trim() === '' ? '' : settled;
  // The facility whose editor is open, or undefined for none. Holding a single id is what keeps
  // two editors from being open together; choosing Change on another row moves the editor there.
  const [openId, setOpenId] = useState<string>();
  const limits = useBannerLoad(setError, {
    view: [search],
    // Uses the settled search, which also stands in view above; the two have to name the same
    // text, or the rows would not belong to the search shown.
    load: () => customFormsService.formLimits(search),
    describe: customFormsErrorText,
  });
  return (
    <PageCard title="Form limits" flush>
      <p className="fg-note" style={{ padding: '12px 16px' }}>
        A facility's level decides how many forms it may have live and how many fields a form may have. Set
        other numbers for one facility here; leave a box empty to use the level's limit. Lowering a limit
        never switches a live form off: nothing new can be published until the facility is under it again.
      </p>
      <Toolbar>
        <SearchBox value={typed} onChange={setTyped} placeholder="Search hospitals and clinics" />
      </Toolbar>
      <Loaded from={limits} failed="The limits could not be loaded.">
        {rows => (
          <DataTable
            label="Form limits"
            rows={rows}
            columns={columns}
            rowKey={row => row.facilityId}
            people
            pageSize={25}
            openKey={openId}
            next={row =>
              row.facilityId === openId
                ? undefined
                : { label: 'Change', onClick: () => setOpenId(row.facilityId) }
            }
            below={row =>
              row.facilityId === openId && (
                <LimitEditor
                  key={row.facilityId}
                  row={row}
                  onClose={() => setOpenId(undefined)}
                  onSaved={() => {
                    // The editor closes at once and doesn't wait for the reload, so the row may
                    // show its former numbers until the new list arrives.
                    setOpenId(undefined);
                    void limits.reload();
                  }}
                  setError={setError}
                  setNotice={setNotice}
                />
              )
            }
            empty="No hospitals or clinics found in your countries."
          />
        )}
      </Loaded>
    </PageCard>
  );
}

/**
 * The values as text, just as the boxes hold them. An empty string for a limit means that the
 * facility has no number of its own and the level's applies.
 */
interface LimitForm {
  forms: string;
  fields: string;
  reason: string;
}

interface LimitEditorProps extends Banners {
  row: FormLimitsRow;
  onClose: () => void;
  onSaved: () => void;
}

function LimitEditor({ row, onClose, onSaved, setError, setNotice }: LimitEditorProps) {
  // Returns messages for the failing boxes alone, since spreading false adds no key. A reason of "
  // abc  " counts as 3 characters and gives one message. The same function feeds the draft and the
  // ready flag below, where an object without keys means that saving is allowed.
  const check = ({ forms, fields, reason }: LimitForm) => ({
    ...(!isLimit(forms, FORMS_RANGE) && { forms: 'A whole number from 1 to 500' }),
    ...(!isLimit(fields, FIELDS_RANGE) && { fields: 'A whole number from 5 to 500' }),
    ...(reason.trim().length < 5 && { reason: 'At least 5 characters' }),
  });
  // The boxes start with the facility's own numbers, not with those in force, so an inherited
  // limit appears as an empty box with the level's number as its placeholder. The reason always
  // starts empty and has to be written for each change.
  const draft = useBannerDraft<LimitForm>(
    { setError, setNotice },
    {
      first: { forms: String(row.ownForms ?? ''), fields: String(row.ownFields ?? ''), reason: '' },
      check,
      save: async ({ forms, fields, reason }) => {
        const saved = await customFormsService.setFormLimits(row.facilityId, {
          maxActiveForms: limitOf(forms),
          maxFieldsPerForm: limitOf(fields),
          reason: reason.trim(),
        });
        // The numbers in the answer come before the typed ones, because the server decides what
        // applies. After clearing a box the typed side may have nothing to offer; if either number
        // is missing, the message says just that the limits are saved.
        const [live, most] = [saved.forms ?? limitOf(forms), saved.fields ?? limitOf(fields)];
        const limits =
          live && most ? `up to ${live} live forms, ${most} fields per form` : 'its limits are saved';
        // Warnings from the server follow the first sentence in the same notice, so a save that
        // succeeded with remarks still counts as done.
        return [`${saved.name || row.name}: ${limits}.`, ...saved.warnings].join(' ');
      },
      describe: customFormsErrorText,
      onDone: onSaved,
    },
  );
  return (
    <InlineForm
      draft={draft}
      submit="Save"
      ready={Object.keys(check(draft.values)).length === 0}
      onClose={onClose}
    >
      <div className="fg-row" style={{ marginBottom: 12 }}>
        <TextInput
          label="Live forms (1–500)"
          inputMode="numeric"
          placeholder={`Level: ${row.levelForms ?? '?'}`}
          {...draft.field('forms')}
        />
        <TextInput
          label="Fields per form (5–500)"
          inputMode="numeric"
          placeholder={`Level: ${row.levelFields ?? '?'}`}
          {...draft.field('fields')}
        />
        <TextInput
          label="Reason (kept in the audit log)"
          className="fg-wide"
          maxLength={500}
          placeholder="e.g. Research project needs 30 study forms"
          withAsterisk
          {...draft.field('reason')}
        />
      </div>
    </InlineForm>
  );
}
