import { sourceLook } from './eventLogRules';
import '../audit.css';

/** The system that an event came from. */
export function EventSource({ source }: { source: string }) {
  const { label, background, text } = sourceLook(source);
  return (
    <span className="sa-source" style={{ background, color: text }}>
      {label}
    </span>
  );
}
