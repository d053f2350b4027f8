/*
 * Shows what the check of a draft found, as a short badge with a count and as a list of messages,
 * and draws nothing where there are no findings.
 */
import { counted } from '#core/display/counts';
import { Tag } from '#ui/badges/Tag';
import { isError, type LintIssue } from '../services/draftCheck';

interface IssuesProps {
  issues?: readonly LintIssue[];
}

/** How many faults something has, else how many notes. */
export function IssueBadge({ issues = [] }: IssuesProps) {
  if (issues.length === 0) return null;
  // One fault and two notes read “1 to fix”: notes are counted only where no fault is left.
  const faults = issues.filter(isError).length;
  return (
    <Tag color={faults > 0 ? 'critical' : 'warning'} title={issues.map(({ message }) => message).join('\n')}>
      {faults > 0 ? `${faults} to fix` : counted(issues.length, 'note')}
    </Tag>
  );
}

export function IssueList({ issues = [] }: IssuesProps) {
  if (issues.length === 0) return null;
  return (
    <ul className="fe-issues">
      {issues.map(issue => (
        <li key={issue.message} data-error={isError(issue) || undefined}>
          {issue.message}
        </li>
      ))}
    </ul>
  );
}
