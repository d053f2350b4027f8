/*
 * Edits where a draft form is placed, whether its entries go out as requests to another
 * department, and whether they stay inside one department. The caller owns the draft: each change
 * is worked out by a helper from draftPlaces, handed up whole through onChange, and comes back as
 * props. Local state is limited to the touchpoint picked for the next place and the fold that is
 * open. A place has no id of its own, so rows, issues and the open fold all refer to it by its
 * index in draft.placements.
 */
import { Button, Checkbox, Select } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import type { GroupedIssues } from '../../services/draftCheck';
import {
  addPlacement,
  type BuilderTouchpoint,
  placesWithoutOneDepartment,
  setRequestTo,
  setRestriction,
} from '../../services/draftPlaces';
import type { StandardBlockTemplate } from '../../services/formBlocks';
import type { FormBuilderMeta } from '../../services/formBuilding';
import { questionsInOrder } from '../../services/formDraft';
import type { FormDraft } from '../../services/formPlaces';
import { isDisplayField } from '../../services/formRules';
import { PlacementRow } from './PlacementRow';
import { TouchpointSelect } from './TouchpointSelect';

interface PlacementEditorProps {
  draft: FormDraft;
  meta: FormBuilderMeta;
  issues: GroupedIssues;
  /** Gets the whole new draft. */
  onChange: (draft: FormDraft) => void;
  /**
   * Passed on untouched to the rows, which offer a button for a missing standard block. Without
   * this callback the issue is still shown, but with no button.
   */
  onAddBlock?: (block: StandardBlockTemplate) => void;
}

const PRIORITIES = [
  { value: 'routine', label: 'Routine' },
  { value: 'urgent', label: 'Urgent' },
  { value: 'emergency', label: 'Emergency' },
];

/** Which places stand in the way of keeping entries inside one department. */
function restrictionProblems(draft: FormDraft, meta: FormBuilderMeta): string[] {
  // A touchpoint code that is not in meta gives undefined here, which counts as not scoped, so
  // such a place lands in the second message rather than the first.
  const isScoped = (index: number) =>
    meta.touchpoints.find(({ code }) => code === draft.placements[index]!.touchpoint)?.departmentScoped ===
    true;
  const wrong = placesWithoutOneDepartment(draft);
  // Indexes count from 0 but the rows are labelled from 1, so [0, 2] is written as "1, 3".
  const numbers = (places: readonly number[]) => places.map(index => index + 1).join(', ');
  // The two groups need different remedies: a department place only lacks its single department,
  // while any other place has to be changed or removed. Each wrong index falls into exactly one
  // group.
  const [open, others] = [wrong.filter(isScoped), wrong.filter(index => !isScoped(index))];
  // Fits the second message to the number of places: [1] reads "Place 2 is not run by a
  // department, so it can't…", and [1, 3] reads "Place 2, 4 are not run by a department, so they
  // can't…".
  const [is, it, them] = others.length > 1 ? ['are', 'they', 'them'] : ['is', 'it', 'it'];
  return [
    ...(open.length > 0 ? [`Choose exactly one department on place ${numbers(open)}.`] : []),
    ...(others.length > 0
      ? [
          `Place ${numbers(others)} ${is} not run by a department, so ${it} can't keep entries inside one. Change ${them} to a department place (for example Admission clerking, OPD consultation or Department workspace) or remove ${them}.`,
        ]
      : []),
  ];
}

/**
 * Whether requestTo exists is itself the state of the checkbox. Ticking stores the first
 * department on offer, unticking passes undefined, and the three selects are drawn only while the
 * object is there.
 */
function RequestRouting({ draft, meta, onChange }: PlacementEditorProps) {
  const { requestTo } = draft;
  // A form that belongs to one department can't send requests to that same department. Without a
  // scope the comparison is with undefined, so every live department is offered.
  const others = meta.departments.filter(({ id, live }) => live && id !== meta.scope?.departmentId);
  const questions = questionsInOrder(draft).filter(field => !isDisplayField(field));
  const change = (patch: Partial<NonNullable<FormDraft['requestTo']>>) => {
    // Later spreads win: the default makes sure departmentId is present, the stored values cover
    // it, and the patch covers both. A patch may carry reasonField as undefined to take the
    // question away, so that key is split off first.
    const { reasonField, ...next } = { departmentId: '', ...requestTo, ...patch };
    // The reason is put back only when there is one, so the draft never holds a reasonField key
    // with nothing in it.
    onChange(setRequestTo(draft, reasonField ? { ...next, reasonField } : next));
  };
  return (
    <div className="fe-routing">
      <Checkbox
        size="xs"
        label="Send each entry as a request to another department"
        checked={requestTo !== undefined}
        onChange={event =>
          onChange(
            setRequestTo(
              draft,
              event.currentTarget.checked ? { departmentId: others[0]?.id ?? '' } : undefined,
            ),
          )
        }
      />
      {requestTo && (
        <div>
          <Select
            size="xs"
            aria-label="Department the requests go to"
            placeholder="Choose a department…"
            allowDeselect={false}
            data={others.map(({ id, name }) => ({ value: id, label: name }))}
            value={requestTo.departmentId || null}
            onChange={departmentId => change({ departmentId: departmentId ?? '' })}
          />
          <Select
            size="xs"
            aria-label="Priority of the requests"
            allowDeselect={false}
            data={PRIORITIES}
            value={requestTo.priority ?? 'routine'}
            onChange={priority => change({ priority: priority as 'routine' | 'urgent' | 'emergency' })}
          />
          <Select
            size="xs"
            aria-label="Question that gives the reason"
            allowDeselect={false}
            data={[
              { value: '', label: "Reason: the form's name" },
              ...questions.map(({ code, label }) => ({ value: code, label: `Reason: ${label || code}` })),
            ]}
            value={requestTo.reasonField ?? ''}
            onChange={code => change({ reasonField: code || undefined })}
          />
        </div>
      )}
      <p className="fe-hint">
        The department sees it in its incoming referrals and accepts or declines it as usual. To have them
        fill a form when they do, place one on "Incoming referral triage" for that department.
      </p>
    </div>
  );
}

/** Where a form appears, where its entries go, and who reads them. */
export function PlacementEditor(props: PlacementEditorProps) {
  const { draft, meta, issues, onChange, onAddBlock } = props;
  const [chosen, setChosen] = useState<BuilderTouchpoint>();
  // The updater in onOpen builds a new object with a single key, so at most one fold is open in
  // the whole table. With { audience: 1 }, opening followUps on index 0 gives { followUps: 0 },
  // and clicking that same fold again sets it to undefined, which matches no row.
  const [open, setOpen] = useState<Partial<Record<'audience' | 'followUps', number>>>({});
  // Handed to the rows for the follow-up rules. Display fields are left out, as in the list of
  // reasons above.
  const questions = questionsInOrder(draft).filter(field => !isDisplayField(field));
  const isRestricted = draft.restrictedToDepartment === true;
  return (
    <section className="fe-places" aria-label="Where it appears">
      {draft.placements.length === 0 ? (
        <p>Not placed anywhere yet. A form must appear somewhere before it can be published.</p>
      ) : (
        <table>
          <thead>
            <tr>
              <th>Place</th>
              <th>Departments</th>
              <th>Who fills it</th>
              <th>How often</th>
              <th>Requirement</th>
              <th aria-label="Remove" />
            </tr>
          </thead>
          {draft.placements.map((place, index) => (
            <PlacementRow
              // biome-ignore lint/suspicious/noArrayIndexKey: two places may be alike
              key={index}
              draft={draft}
              place={place}
              index={index}
              meta={meta}
              questions={questions}
              onChange={onChange}
              onAddBlock={onAddBlock}
              issues={issues.byPlacement[index]}
              open={(['audience', 'followUps'] as const).find(what => open[what] === index)}
              onOpen={what => setOpen(now => ({ [what]: now[what] === index ? undefined : index }))}
            />
          ))}
        </table>
      )}
      <div className="fe-new-place">
        <TouchpointSelect
          label="New place"
          meta={meta}
          restricted={isRestricted}
          value={chosen?.code ?? null}
          onChange={setChosen}
        />
        <Button
          size="xs"
          variant="light"
          leftSection={<IconPlus size={14} />}
          disabled={!chosen}
          onClick={() => {
            // The scope's department goes along, so the helper knows which department the form
            // belongs to; it is undefined when the builder has no scope.
            if (chosen) onChange(addPlacement(draft, chosen, meta.scope?.departmentId));
            // Clearing the pick empties the select and disables the button again, so a second
            // click doesn't add the same place twice.
            setChosen(undefined);
          }}
        >
          Add place
        </Button>
      </div>
      <div className="fe-two">
        <RequestRouting {...props} />
        <div className="fe-routing">
          <Checkbox
            size="xs"
            label="Keep entries inside the department"
            checked={isRestricted}
            onChange={event => onChange(setRestriction(draft, { toDepartment: event.currentTarget.checked }))}
          />
          <p className="fe-hint">
            Only the department's team, with access to the form's tab, reads the answers. Others see that an
            entry exists (date, author), not what it says. Doctors can break the glass in an emergency; that
            is recorded. Each place needs exactly one department.
          </p>
          {isRestricted && (
            <Checkbox
              size="xs"
              label="Still share entries with other facilities (history, referral letters, FHIR)"
              checked={draft.restrictedSharing === true}
              onChange={event => onChange(setRestriction(draft, { sharing: event.currentTarget.checked }))}
            />
          )}
          {restrictionProblems(draft, meta).map(problem => (
            <p key={problem} className="fe-wrong">
              {problem}
            </p>
          ))}
        </div>
      </div>
    </section>
  );
}
