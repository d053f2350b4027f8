/*
 * Shows the directory of children, infants and newborns as a register with search and tabs for the
 * condition. The chosen tab lives in the register's filters, which the loading function turns into
 * a directory query. One judgement of each child feeds both the mark on the row and the attention
 * column, so the two cannot disagree. Opening a row hands the child to the caller.
 */
import { patientService } from '#areas/patients/services/patientService';
import { ConditionTag, conditionOf, dangerOf } from '#areas/patients/shared/ConditionTag';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import type { Fields } from '#core/kit/answers';
import { ViewTabs } from '#ui/page/ViewTabs';
import { patientBirth, patientSex } from '#ui/people/patientIdentity';
import { patientColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';

type Child = Awaited<ReturnType<typeof patientService.getPatientDirectory>>['rows'][number];

/** Why somebody has to look at them: all whom that figure counts, and nobody else. */
const attentionOf = (child: Child) => {
  // The colour decides and the word is what gets shown: a child in any other colour yields
  // undefined, and so neither a mark nor a tag.
  const { word, color } = conditionOf(child);
  return ['critical', 'urgent', 'warning'].includes(color) ? word : undefined;
};

const columns: Column<Child>[] = [
  patientColumn(child => child, { id: 'child', title: 'Child' }),
  {
    id: 'attention',
    title: 'Needs attention',
    value: attentionOf,
    cell: child => attentionOf(child) && <ConditionTag of={child} />,
  },
  { id: 'born', title: 'Born', value: patientBirth },
  { id: 'sex', title: 'Sex', value: patientSex },
  {
    id: 'place',
    title: 'Where',
    // Death goes before any place, so a deceased child with a stay still reads "Deceased". With
    // just one of type and place, the separator drops out too.
    value: child => {
      if (isPatientDeceased(child)) return 'Deceased';
      return [child.type, child.place].filter(Boolean).join(' · ') || 'Not here now';
    },
  },
];

/**
 * The cast names the values that the tabs may set; inference alone would give a plain string.
 */
const EVERYBODY = { condition: '' as '' | 'CRITICAL' | 'WARNING' };

/**
 * A falsy condition spreads to nothing, so the query then has no type key at all.
 */
const load = ({ page, limit, search, condition }: RegisterQuery<typeof EVERYBODY>, signal?: AbortSignal) =>
  patientService.getPatientDirectory(
    { page, limit, search, patientType: 'child,infant,newborn', ...(condition && { type: condition }) },
    signal,
  );

/** The children whom this hospital knows, born here or not. */
export function ChildrenView({ onOpen }: { onOpen: (child: Fields) => void }) {
  const register = useRegister({
    name: 'children',
    load,
    filters: EVERYBODY,
    ordered: true,
    changes: ['patients', 'encounters', 'births'],
  });
  return (
    <Register
      of={register}
      label="Children"
      people
      columns={columns}
      critical={dangerOf}
      marked={attentionOf}
      search="Name or number"
      onOpen={child => onOpen(child as unknown as Fields)}
    >
      {/* Whom the figure "Needs Attention" counts. */}
      <ViewTabs
        label="Condition"
        value={register.filters.condition}
        onChange={condition => register.set({ condition })}
        options={[
          { value: '', label: 'All' },
          { value: 'CRITICAL', label: 'Critical' },
          { value: 'WARNING', label: 'Warning' },
        ]}
      />
    </Register>
  );
}
