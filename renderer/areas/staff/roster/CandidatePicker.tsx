/*
 * Lets somebody choose who works a shift. groupCandidates sorts the candidates by the present
 * holder and the search into free, free in another role, and not available. The free are listed
 * openly with a plain assign button; the other two groups are folds whose button goes to
 * `onAssignAnyway`. The component assigns nobody itself: the caller does so, and reports back by
 * `busy` and `running`.
 */
import { Button, TextInput, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle, IconChevronDown, IconChevronRight, IconSearch } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { Tag } from '#ui/badges/Tag';
import { SteadyList } from '#ui/table/SteadyList';
import type { RosterViolation, SlotCandidate } from '../services/rosterService';
import { isBroken } from '../vocabulary';
import { brokenOf, candidateName, groupCandidates, mayBeOverruled } from './candidateRules';

/**
 * The search field comes with more than this many: a count of 5 has none, a count of 6 has one.
 */
const FEW = 5;

/**
 * `says` picks which violations stand beside a person, and `children` draws the button, so that
 * one list serves the three groups with their different rules.
 */
interface ListProps {
  label: string;
  people: readonly SlotCandidate[];
  says: (candidate: SlotCandidate) => readonly RosterViolation[];
  children: (candidate: SlotCandidate) => ReactNode;
}

/** A large hospital has hundreds of nurses; whoever is looked for by name is found among all of them. */
const AT_FIRST = 20;

function People({ label, people, says, children }: ListProps) {
  // Each list counts for itself, so that showing more in one leaves the others as they are.
  const [count, setCount] = useState(AT_FIRST);
  // How many are still hidden. Of 130 people 20 are shown and 110 wait; a press shows up to 120,
  // leaving 10, and the next one shows the rest. At 0 or below there is no button.
  const more = people.length - count;
  return (
    <>
      <SteadyList aria-label={label}>
        {people.slice(0, count).map(person => (
          <li key={person.nurseId}>
            <span>
              <b>{candidateName(person)}</b>{' '}
              <small>{[...person.roles, person.department].filter(Boolean).join(' · ')}</small>{' '}
              {person.volunteered && <Tag color="good">Wants it</Tag>}
              {says(person).map(({ code, message }) => (
                <em key={code} data-hard={!person.eligible || undefined}>
                  <IconAlertTriangle size={14} aria-hidden /> {message}
                </em>
              ))}
            </span>
            {children(person)}
          </li>
        ))}
      </SteadyList>
      {more > 0 && (
        <Button size="xs" variant="subtle" onClick={() => setCount(count + 5 * AT_FIRST)}>
          Show more ({more})
        </Button>
      )}
    </>
  );
}

interface FoldProps {
  title: string;
  /**
   * The hint on the heading, by state: the first while it is closed, the second while it is open.
   */
  words: readonly [show: string, hide: string];
  open: boolean;
  onToggle: () => void;
  children: ReactNode;
}

/**
 * The fold keeps no state. Its children are only drawn while it is open, so a list starts again at
 * its first 20 people when it is reopened.
 */
const Fold = ({ title, words, open, onToggle, children }: FoldProps) => {
  const Arrow = open ? IconChevronDown : IconChevronRight;
  return (
    <section>
      <UnstyledButton className="rs-fold" aria-expanded={open} title={words[open ? 1 : 0]} onClick={onToggle}>
        <Arrow size={14} aria-hidden /> {title}
      </UnstyledButton>
      {open && children}
    </section>
  );
};

interface CandidatePickerProps {
  candidates: readonly SlotCandidate[];
  /** Whoever has the shift now. */
  present: string;
  /**
   * Disables each assign button, whereas `running` puts the spinner on one person's button alone.
   */
  busy: boolean;
  /** The person who is being put there. */
  running?: string;
  onAssign: (candidate: SlotCandidate) => void;
  /** Against a rule, or in another role than the shift needs. */
  onAssignAnyway: (candidate: SlotCandidate) => void;
}

/** Who can work a shift, and why others can't. */
export function CandidatePicker(props: CandidatePickerProps) {
  const { candidates, present, busy, running, onAssign, onAssignAnyway } = props;
  const [search, setSearch] = useState('');
  const [showsOthers, setShowsOthers] = useState(false);
  // Undefined until the person presses the heading, which is what lets the default below apply;
  // false would mean they had closed it.
  const [showsWhy, setShowsWhy] = useState<boolean>();
  // Worked out anew at each render, so that the lists and the numbers in their headings follow the
  // search at once.
  const groups = groupCandidates(candidates, present, search);
  // Untouched, the reasons open by themselves when nobody is free or a name is searched for, since
  // whoever is looked for may be in there. After the first press the person's own choice holds.
  // The toggle has to turn this value round, not `showsWhy`: from undefined that would give true
  // and leave an open fold open.
  const isWhyOpen = showsWhy ?? (!groups.isAnybodyFree || search.trim() !== '');
  // Shared by both folds. Among those not available it only appears where mayBeOverruled allows
  // it; the others are listed with their reasons and no button.
  const anyway = (person: SlotCandidate) => (
    <Button
      size="xs"
      variant="default"
      title="Assign despite the rule. You'll be asked for a reason, and it is recorded."
      aria-label={`Assign ${candidateName(person)} anyway`}
      disabled={busy}
      loading={running === person.nurseId}
      onClick={() => onAssignAnyway(person)}
    >
      Assign anyway
    </Button>
  );
  return (
    <div className="rs-shift">
      {groups.count > FEW && (
        <TextInput
          aria-label="Search by name"
          placeholder="Search by name"
          leftSection={<IconSearch size={16} />}
          value={search}
          onChange={event => setSearch(event.currentTarget.value)}
          data-autofocus
        />
      )}
      <section>
        <h4>Free to work it ({groups.free.length})</h4>
        {groups.free.length > 0 ? (
          <People
            label="Free to work it"
            people={groups.free}
            says={({ violations }) => violations.filter(each => !isBroken(each))}
          >
            {person => (
              <Button
                size="xs"
                variant="light"
                aria-label={`Assign ${candidateName(person)}`}
                disabled={busy}
                loading={running === person.nurseId}
                onClick={() => onAssign(person)}
              >
                Assign
              </Button>
            )}
          </People>
        ) : (
          <p>
            {search.trim()
              ? 'Nobody free matches that name.'
              : 'Nobody is free for this shift. See who is not available, and why, below.'}
          </p>
        )}
      </section>
      {groups.otherRole.length > 0 && (
        <Fold
          title={`Free, but a different role (${groups.otherRole.length})`}
          words={['Show', 'Hide']}
          open={showsOthers}
          onToggle={() => setShowsOthers(!showsOthers)}
        >
          <People label="Free, but a different role" people={groups.otherRole} says={() => []}>
            {anyway}
          </People>
        </Fold>
      )}
      {groups.notAvailable.length > 0 && (
        <Fold
          title={`Not available (${groups.notAvailable.length})`}
          words={['Show why', 'Hide']}
          open={isWhyOpen}
          onToggle={() => setShowsWhy(!isWhyOpen)}
        >
          <People label="Not available" people={groups.notAvailable} says={brokenOf}>
            {person => mayBeOverruled(person) && anyway(person)}
          </People>
        </Fold>
      )}
    </div>
  );
}
