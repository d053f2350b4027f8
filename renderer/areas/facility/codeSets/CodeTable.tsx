/*
 * Draws codes and their descriptions as a table in the order given; the code is the React key, so
 * a code must not occur twice in the rows.
 */
import type { CodeText } from '../services/codeSetsService';

interface CodeTableProps {
  label?: string;
  rows: readonly CodeText[];
}

/** Codes with what they stand for. */
export const CodeTable = ({ label, rows }: CodeTableProps) => (
  <table className="crl-cs-table" aria-label={label}>
    <thead>
      <tr>
        <th>Code</th>
        <th>Description</th>
      </tr>
    </thead>
    <tbody>
      {rows.map(({ code, display }) => (
        <tr key={code}>
          <th scope="row">{code}</th>
          <td>{display}</td>
        </tr>
      ))}
    </tbody>
  </table>
);
