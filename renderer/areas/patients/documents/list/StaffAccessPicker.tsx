import { Chip, Group, Text, TextInput, UnstyledButton } from '@mantine/core';
import { IconCheck, IconSearch } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { AvatarImage } from '#ui/documents/viewer/AvatarImage';
import {
  offeredStaff,
  type StaffFilter,
  type StaffMember,
  shownStaff,
  staffCategories,
} from './staffAccessRules';

const FOLDED = 4;

interface StaffAccessPickerProps {
  staff: readonly StaffMember[];
  /** Who has access now. */
  assigned: ReadonlySet<string>;
  showPrivileged: boolean;
  currentUserId: string;
  /** The person whose change is being saved. */
  savingId?: string;
  onToggle: (id: string, hasAccess: boolean) => void;
}

/** Gives and takes access to a document, one person at a time. */
export function StaffAccessPicker(props: StaffAccessPickerProps) {
  const { staff, assigned, showPrivileged, currentUserId, savingId, onToggle } = props;
  const [chosen, setChosen] = useState<StaffFilter>({ kind: 'all' });
  const [search, setSearch] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  // Who has just lost the access stays in sight: a wrong press can be taken back.
  const [atFirst] = useState(assigned);
  const offered = useMemo(
    () => offeredStaff(staff, { currentUserId, showPrivileged, assigned: atFirst }),
    [staff, currentUserId, showPrivileged, atFirst],
  );
  const categories = useMemo(() => staffCategories(offered), [offered]);
  const isKnown = chosen.kind !== 'role' || categories.some(({ role }) => role === chosen.role);
  const filter: StaffFilter = isKnown ? chosen : { kind: 'all' };
  const groups = shownStaff(offered, { filter, search, assigned });

  const listed = isOpen ? categories : categories.slice(0, FOLDED);
  const isHidden = filter.kind === 'role' && !listed.some(({ role }) => role === filter.role);
  const chip = (to: StaffFilter, text: string) => (
    <Chip
      key={text}
      size="xs"
      checked={JSON.stringify(to) === JSON.stringify(filter)}
      onChange={() => setChosen(to)}
    >
      {text}
    </Chip>
  );

  return (
    <>
      <Text fz="sm" fw={600} mb={6}>
        Filter by category
      </Text>
      <Group gap={6} mb="sm" role="group" aria-label="Filter by category">
        {chip({ kind: 'all' }, `All ${offered.length}`)}
        {chip({ kind: 'assigned' }, `Assigned ${offered.filter(({ id }) => assigned.has(id)).length}`)}
        {listed.map(({ role, count }) => chip({ kind: 'role', role }, `${role} ${count}`))}
        {isHidden && chip(filter, filter.role)}
        {categories.length > FOLDED && (
          <UnstyledButton
            className="du-more"
            title={isOpen ? 'Show fewer categories' : 'Show all categories'}
            aria-label={isOpen ? 'Show fewer categories' : 'Show all categories'}
            onClick={() => setIsOpen(!isOpen)}
          >
            {isOpen ? 'Less' : '…'}
          </UnstyledButton>
        )}
      </Group>
      <TextInput
        aria-label="Search staff"
        placeholder="Search by name, email or role"
        leftSection={<IconSearch size={16} />}
        mb="sm"
        value={search}
        onChange={event => setSearch(event.currentTarget.value)}
      />
      <div className="du-staff">
        {groups.length === 0 && (
          <Text fz="sm" c="dimmed">
            {filter.kind === 'assigned' && !search.trim()
              ? 'Nobody is assigned to this document yet.'
              : 'No staff match your search.'}
          </Text>
        )}
        {groups.map(({ title, staff: members }) => (
          <section key={title} aria-label={title}>
            <Text fz="xs" fw={600} c="gray.6" tt="capitalize" my={6}>
              {title} {members.length}
            </Text>
            <div className="du-people">
              {members.map(member => (
                <StaffCard
                  key={member.id}
                  member={member}
                  hasAccess={assigned.has(member.id)}
                  isSaving={savingId === member.id}
                  waits={savingId !== undefined}
                  onToggle={onToggle}
                />
              ))}
            </div>
          </section>
        ))}
      </div>
    </>
  );
}

interface StaffCardProps {
  member: StaffMember;
  hasAccess: boolean;
  isSaving: boolean;
  /** Somebody's change is being saved. */
  waits: boolean;
  onToggle: (id: string, hasAccess: boolean) => void;
}

function StaffCard({ member, hasAccess, isSaving, waits, onToggle }: StaffCardProps) {
  const { id, displayName, roles, photo } = member;
  return (
    <UnstyledButton
      className="du-person"
      aria-pressed={hasAccess}
      disabled={waits}
      title={hasAccess ? 'Click to remove access' : 'Click to give access'}
      onClick={() => onToggle(id, hasAccess)}
    >
      <AvatarImage src={photo} alt="" width={32} height={32} />
      <span>
        <b>{displayName}</b>
        <small>{isSaving ? 'Saving…' : roles.join(', ') || 'Staff'}</small>
      </span>
      {hasAccess && <IconCheck size={18} aria-label="✓" />}
    </UnstyledButton>
  );
}
