/*
 * Draws a department preview as up to two comma-separated lists, those switched on and those ready
 * for later, then one paragraph per warning. It keeps no state and follows the summary handed to
 * it.
 */
import type { summariseDepartmentPreview } from './departmentPreview';

/** The departments that a facility would start with; nothing where the server could not tell. */
export function DepartmentSummary(props: ReturnType<typeof summariseDepartmentPreview>) {
  const { enabled, disabled, warnings } = props;
  // One sum tests all three lists, so 0 + 0 + 1 still draws the section for a lone warning.
  if (enabled.length + disabled.length + warnings.length === 0) return null;
  return (
    <section className="setup-preview" aria-live="polite">
      {enabled.length > 0 && (
        <>
          <h2>Departments it starts with</h2>
          <p>{enabled.join(', ')}</p>
        </>
      )}
      {disabled.length > 0 && (
        <>
          <h2>Ready to switch on later</h2>
          <p>{disabled.join(', ')}</p>
        </>
      )}
      {warnings.map(warning => (
        <p key={warning} className="setup-warning">
          {warning}
        </p>
      ))}
    </section>
  );
}
