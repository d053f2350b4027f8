/*
 * Draws one place of the form as table rows: first the selects and checklists, then a wide row
 * with the folds for audience and follow-ups and the issues found for this place. Nothing is
 * stored here. Every edit becomes a new draft through changePlacement, changeTouchpoint or
 * removePlacement, each aimed at the place by its index, and goes up through onChange. The place's
 * touchpoint is looked up in meta, and what is found decides whether departments and follow-up
 * rules are offered. Which fold is open is decided by the parent, and onOpen only reports the
 * click.
 */
import { ActionIcon, Button, Select, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronUp, IconPlus, IconX } from '@tabler/icons-react';
import { DEPARTMENT_MEMBER_ROLES, ENROLMENT_RECORD_TABS } from '#areas/departments/vocabulary';
import { choicesOf } from '#core/kit/words';
import { isError, type LintIssue } from '../../services/draftCheck';
import {
  type BuilderTouchpoint,
  changePlacement,
  changeTouchpoint,
  describeAudience,
  describeFollowUpRule,
  removePlacement,
} from '../../services/draftPlaces';
import type { StandardBlockTemplate } from '../../services/formBlocks';
import type { FormBuilderMeta } from '../../services/formBuilding';
import type { FormField } from '../../services/formDefinition';
import {
  FORM_REQUIREMENTS,
  type FormDraft,
  type FormFrequency,
  type FormPlacement,
  type FormRequirement,
} from '../../services/formPlaces';
import { AllDepartments } from './AllDepartments';
import { AudienceEditor } from './AudienceEditor';
import { ChecklistDropdown } from './ChecklistDropdown';
import { FollowUpRulesEditor } from './FollowUpRulesEditor';
import { hasNoScreen, TouchpointSelect } from './TouchpointSelect';

const TAB_HINT =
  "Who sees and fills the form follows each member's access to this tab: no access hides it, view shows past entries read-only, edit can fill it.";

/**
 * A role code the vocabulary doesn't know is shown as it is, so a follow-up rule naming it can
 * still be read.
 */
const memberRole = (code: string) => DEPARTMENT_MEMBER_ROLES[code]?.label ?? code;

interface PlacementRowProps {
  draft: FormDraft;
  place: FormPlacement;
  /**
   * Position in draft.placements, from 0. It must belong to the same draft that is passed in,
   * because the helpers find the place to change by it.
   */
  index: number;
  meta: FormBuilderMeta;
  questions: readonly FormField[];
  issues?: readonly LintIssue[];
  /**
   * Undefined when neither fold of this row is open; the two are never open together.
   */
  open?: 'audience' | 'followUps';
  /**
   * Called for a click on an open fold as well as a closed one, so the parent has to toggle.
   */
  onOpen: (what: 'audience' | 'followUps') => void;
  onChange: (draft: FormDraft) => void;
  onAddBlock?: (block: StandardBlockTemplate) => void;
}

/**
 * Has three outcomes: the fixed name when the builder is scoped to a department, a plain remark
 * when the touchpoint has no departments, and otherwise a checklist to choose from.
 */
function Departments({
  draft,
  place,
  index,
  meta,
  onChange,
  point,
}: PlacementRowProps & { point?: BuilderTouchpoint }) {
  // This comes before the look at the touchpoint, so a scoped builder shows its own department on
  // every row and offers no choice.
  if (meta.scope) return <>{meta.scope.departmentName}</>;
  // Also taken when the touchpoint is unknown and point is undefined. The wording turns into an
  // error only while the draft is restricted to a department.
  if (!point?.departmentScoped)
    return draft.restrictedToDepartment ? (
      <span className="fe-wrong">
        This place is not run by a department, so it cannot keep entries inside one.
      </span>
    ) : (
      <>Not by department</>
    );
  // Departments that are switched off stay in the list. One that is already ticked can be
  // unticked, but once unticked it is disabled and can't be chosen again. Nothing ticked is shown
  // as all departments.
  return (
    <ChecklistDropdown
      label={`Departments for place ${index + 1}`}
      empty={<AllDepartments />}
      gone="A department that is gone"
      options={meta.departments.map(({ id, name, live }) => ({
        value: id,
        label: name,
        ...(!live && {
          // The form can't be published before it is unticked.
          disabled: !place.departmentIds?.includes(id),
          title: 'Switched off at your facility',
        }),
      }))}
      chosen={place.departmentIds ?? []}
      onChange={departmentIds => onChange(changePlacement(draft, index, { departmentIds }))}
    />
  );
}

/** One place of a form: where, for which departments, by whom, how often and how strongly. */
export function PlacementRow(props: PlacementRowProps) {
  // The parent passes undefined for a place without issues, hence the empty default that the map
  // below relies on.
  const { draft, place, index, meta, questions, issues = [], open, onOpen, onChange, onAddBlock } = props;
  const number = index + 1;
  // Undefined when the stored code is not among meta's touchpoints. The row still works then: the
  // uses below either test for it or fall back to a general text.
  const point = meta.touchpoints.find(({ code }) => code === place.touchpoint);
  // Takes only the fields that change; changePlacement gets them with the draft and the index and
  // returns the whole draft that onChange needs.
  const change = (patch: Partial<FormPlacement>) => onChange(changePlacement(draft, index, patch));
  // Shown greyed in the role checklist while no role is ticked, so it tells what applies without a
  // choice. An empty or unknown list of defaults gives the general words instead.
  const roles = point?.defaultRoles.length ? `Default: ${point.defaultRoles.join(', ')}` : 'Default roles';
  const rules = place.actions ?? [];
  // Makes the button for either panel. Its text sums up the present setting, so a closed fold
  // still tells what is set, and aria-expanded follows the same test as the arrow.
  const fold = (what: 'audience' | 'followUps', text: string) => (
    <UnstyledButton className="fe-fold" aria-expanded={open === what} onClick={() => onOpen(what)}>
      {text} {open === what ? <IconChevronUp size={13} /> : <IconChevronDown size={13} />}
    </UnstyledButton>
  );
  // Each place has a tbody of its own, which HTML allows several times in a table, because it
  // needs two rows that belong together. The second row's colSpan of 6 must match the six cells
  // above and the six headings in PlacementEditor.
  return (
    <tbody>
      <tr>
        <td>
          <TouchpointSelect
            label={`Place ${number}`}
            meta={meta}
            restricted={draft.restrictedToDepartment === true}
            value={place.touchpoint}
            onChange={next => onChange(changeTouchpoint(draft, index, next))}
          />
          {place.touchpoint === 'department.workspace' && (
            <Select
              size="xs"
              aria-label={`Workspace tab for place ${number}`}
              title={TAB_HINT}
              allowDeselect={false}
              data={ENROLMENT_RECORD_TABS.options}
              value={place.workspaceTab ?? 'specialty'}
              onChange={workspaceTab => change({ workspaceTab: workspaceTab ?? undefined })}
            />
          )}
          {point && hasNoScreen(point) && (
            <p className="fe-hint">
              No screen shows this place yet, so staff will not see the form here. Add the patient chart or a
              ward round / consultation place too.
            </p>
          )}
        </td>
        <td>
          <Departments {...props} point={point} />
        </td>
        <td>
          <ChecklistDropdown
            label={`Roles for place ${number}`}
            empty={<span className="fe-muted">{roles}</span>}
            options={meta.roles.map(role => ({ value: role, label: role }))}
            chosen={place.roles ?? []}
            onChange={chosen => change({ roles: chosen })}
          />
        </td>
        <td>
          <Select
            size="xs"
            aria-label={`How often for place ${number}`}
            allowDeselect={false}
            data={choicesOf(FORM_REQUIREMENTS.frequency)}
            value={place.frequency ?? 'unlimited'}
            onChange={frequency => change({ frequency: frequency as FormFrequency })}
          />
        </td>
        <td>
          <Select
            size="xs"
            aria-label={`Requirement for place ${number}`}
            allowDeselect={false}
            data={choicesOf(FORM_REQUIREMENTS.requirement)}
            value={place.requirement ?? 'optional'}
            onChange={requirement => change({ requirement: requirement as FormRequirement })}
          />
        </td>
        <td>
          <ActionIcon
            size="sm"
            aria-label={`Remove place ${number}`}
            onClick={() => onChange(removePlacement(draft, index))}
          >
            <IconX size={15} />
          </ActionIcon>
        </td>
      </tr>
      <tr>
        <td colSpan={6}>
          {fold('audience', `Patients: ${describeAudience(place.audience)}`)}
          {point?.departmentScoped &&
            fold(
              'followUps',
              `Follow-ups: ${rules.map(rule => describeFollowUpRule(rule, memberRole)).join('; ') || 'none'}`,
            )}
          {open === 'audience' && (
            <AudienceEditor
              audience={place.audience}
              number={number}
              onChange={audience => change({ audience })}
            />
          )}
          {open === 'followUps' && (
            <FollowUpRulesEditor
              rules={rules}
              number={number}
              questions={questions}
              onChange={actions => change({ actions })}
            />
          )}
          {issues.map(issue => {
            // False for any other kind of issue and undefined when meta has no block with that
            // code; in both cases no button is drawn. Otherwise it is the block itself, which the
            // button names and hands to onAddBlock.
            const missing =
              issue.code === 'STD_BLOCK_MISSING' &&
              meta.standardBlocks.find(({ code }) => code === issue.blockCode);
            // A block that can't be added keeps its button, but disabled and with the reason as
            // its title, so the user learns why.
            return (
              <p key={issue.message} className={isError(issue) ? 'fe-wrong' : 'fe-warned'}>
                {issue.message}{' '}
                {missing && onAddBlock && (
                  <Button
                    size="compact-xs"
                    variant="light"
                    leftSection={<IconPlus size={12} />}
                    disabled={!missing.available}
                    title={missing.available ? undefined : missing.reason}
                    onClick={() => onAddBlock(missing)}
                  >
                    Add {missing.name}
                  </Button>
                )}
              </p>
            );
          })}
        </td>
      </tr>
    </tbody>
  );
}
