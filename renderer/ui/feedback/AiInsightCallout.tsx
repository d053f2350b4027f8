import './feedback.css';

interface AiInsightCalloutProps {
  /** The assessment in one sentence; without it nothing is shown. */
  text?: string | null;
  title?: string;
  className?: string;
}

/** The boxed note around a sentence that the server's AI assistance wrote. */
export function AiInsightCallout({ text, title = 'AI Insight', className }: AiInsightCalloutProps) {
  if (!text) return null;
  return (
    <div className={['ai-note-callout', className].filter(Boolean).join(' ')}>
      <div className="ai-note-callout-title">🧠 {title}</div>
      <div>{text}</div>
    </div>
  );
}
