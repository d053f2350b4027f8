/*
 * Sums up the placements of a draft in a footer, with the number of errors still to fix and a
 * button that opens or closes the places. It changes nothing in the draft: the parent holds the
 * open state and gets the wanted value through onOpen.
 */
import { Button } from '@mantine/core';
import { IconChevronDown, IconChevronUp } from '@tabler/icons-react';
import { memo } from 'react';
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { type GroupedIssues, isError } from '../../services/draftCheck';
import { describeAudience } from '../../services/draftPlaces';
import { type FormBuilderMeta, pointLabel } from '../../services/formBuilding';
import { FORM_REQUIREMENTS, type FormDraft, type FormPlacement } from '../../services/formPlaces';
import { workspaceTabSuffix } from '../../vocabulary';
import { AllDepartments } from './AllDepartments';

/**
 * These follow the requirement directly, so they bring their own comma: "required" and
 * once_per_day give "required, once a day".
 */
const FREQUENCY = {
  unlimited: '',
  once_per_encounter: ', once a visit',
  once_per_day: ', once a day',
  once_per_patient: ', once per patient',
};

interface PlaceSummaryProps {
  place: FormPlacement;
  meta: FormBuilderMeta;
}

/** "Nursing · 2 departments · required, once a day" */
function PlaceSummary({ place, meta }: PlaceSummaryProps) {
  const {
    touchpoint,
    departmentIds = [],
    requirement = 'optional',
    frequency = 'unlimited',
    audience,
  } = place;
  // Inside a scoped builder the department is the same throughout, so it is not repeated for each
  // place.
  const isScoped = meta.touchpoints.find(({ code }) => code === touchpoint)?.departmentScoped && !meta.scope;
  // Set only when exactly one department is chosen; for none or several it is undefined.
  const [only] = departmentIds.length === 1 ? departmentIds : [];
  // One known department is named. Two ids, or one that meta no longer lists, match nothing and
  // are counted instead, as in "2 departments".
  const departments =
    meta.departments.find(({ id }) => id === only)?.name ?? counted(departmentIds.length, 'department');
  return (
    <span>
      {pointLabel(meta, touchpoint)}
      {workspaceTabSuffix(place)}
      {isScoped && <> · {departmentIds.length > 0 ? departments : <AllDepartments lower />}</>}
      {` · ${FORM_REQUIREMENTS.requirement[requirement].toLowerCase()}${FREQUENCY[frequency]}`}
      {audience && ` · ${describeAudience(audience)}`}
    </span>
  );
}

interface PlacesBarProps {
  draft: FormDraft;
  meta: FormBuilderMeta;
  issues: GroupedIssues;
  open: boolean;
  onOpen: (open: boolean) => void;
}

/** One line at the foot of the editor. */
export const PlacesBar = memo(function PlacesBar({ draft, meta, issues, open, onOpen }: PlacesBarProps) {
  // Warnings are left out: two errors on one place and a warning on another give "2 to fix".
  const faults = Object.values(issues.byPlacement).flat().filter(isError).length;
  const Icon = open ? IconChevronDown : IconChevronUp;
  return (
    <footer>
      <b>Where it appears</b>
      {draft.placements.length === 0 && <span className="fe-warned">Not placed anywhere yet</span>}
      {draft.placements.map((place, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two places may be alike
        <PlaceSummary key={index} place={place} meta={meta} />
      ))}
      {faults > 0 && <Tag color="critical">{faults} to fix</Tag>}
      <Button
        size="xs"
        variant="default"
        aria-expanded={open}
        rightSection={<Icon size={14} />}
        onClick={() => onOpen(!open)}
      >
        {open ? 'Close' : 'Change places'}
      </Button>
    </footer>
  );
});
