import { Fragment } from 'react';
import { unparted } from '#core/display/measures';
import './findings.css';

interface FindingsProps {
  of: readonly string[];
  between: ',' | ' ·';
}

/** "Sodium 114 mmol/L, SpO₂ 82 %" in lines that end between two of them: a value stays beside the name of what was measured. */
export const Findings = ({ of: findings, between }: FindingsProps) =>
  findings.map((finding, index) => (
    <Fragment key={finding}>
      {index > 0 && ' '}
      <span className="ui-finding">
        {unparted(finding)}
        {index < findings.length - 1 && between}
      </span>
    </Fragment>
  ));
