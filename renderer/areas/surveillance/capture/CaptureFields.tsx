import './capture.css';

/** Labelled values; those marked `half` stand side by side. */
export const CaptureFields = ({
  fields,
}: {
  fields: readonly [label: string, value: string, half?: true][];
}) => (
  <dl className="sgc-fields">
    {fields.map(([label, value, half]) => (
      <div key={label} data-half={half}>
        <dt>{label}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);
