/*
 * Makes small SVG components from bare shape markup. A factory takes a drawing and a default size
 * and returns a component that wraps the drawing in a common frame, so the constants below hold
 * hardly more than coordinates. Each component is created once, when the module loads, and its
 * drawing is then reused wherever the icon appears. Size sets only the outer width and height,
 * while the coordinates stay on the same grid, so lines grow thicker along with the icon. Colours
 * come from the surrounding text unless a caller overrides them.
 */
import type { ReactNode, SVGProps } from "react";

/**
 * Whatever is passed besides `size` is spread after the frame's own attributes and therefore wins:
 * a `strokeWidth` replaces 1.25, and a `width` beats `size`. An icon that carries meaning by
 * itself needs its own `aria-hidden` and label, since it's hidden from screen readers by default.
 * Children are ignored, because the drawing takes their place.
 */
export interface IconProps extends SVGProps<SVGSVGElement> {
  /** width and height in px */
  size?: number;
}

/**
 * A plain component type, so an icon can be passed on as a value and given its size where it's
 * drawn.
 */
export type Icon = (props: IconProps) => ReactNode;

/** Outlines on a grid of 15 by 15, in the colour of the text around them. */
const icon =
  (drawing: ReactNode, defaultSize = 16): Icon =>
  ({ size = defaultSize, ...props }) => (
    <svg
      width={size}
      height={size}
      viewBox="0 0 15 15"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.25}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...props}
    >
      {drawing}
    </svg>
  );

/**
 * The frame sets no fill and a stroke, so both are reversed here. With the stroke left on, a
 * radius of 0.8 would look like 1.425, as half of the 1.25 line lies outside the edge.
 */
const dot = (x: number, y: number, radius = 0.8) => (
  <circle cx={x} cy={y} r={radius} fill="currentColor" stroke="none" />
);
/**
 * It reaches from 1.75 to 13.25, and with half the line width from 1.125 to 13.875, so it isn't
 * cut off at the edge of the grid. Being an element and not a function, it's shared unchanged by
 * several icons.
 */
const ring = <circle cx="7.5" cy="7.5" r="5.75" />;

/**
 * In these paths, small letters count from the last point, except for an `m` at the very start.
 * Here the line goes from 3.5,3.5 to 11.5,11.5, jumps up 8 to 11.5,3.5 and ends at 3.5,11.5.
 */
export const CloseIcon = icon(<path d="m3.5 3.5 8 8m0-8-8 8" />);
export const PlusIcon = icon(<path d="M7.5 2.75v9.5M2.75 7.5h9.5" />);
export const MinusIcon = icon(<path d="M2.75 7.5h9.5" />);
export const CheckIcon = icon(<path d="m3 8 3 3 6-7" />);
export const ChevronDownIcon = icon(<path d="m4 6 3.5 3.5L11 6" />);
/**
 * Fills the same box as the one pointing down, x from 4 to 11 and y from 6 to 9.5, so nothing
 * shifts when one replaces the other.
 */
export const ChevronUpIcon = icon(<path d="M4 9.5 7.5 6 11 9.5" />);
export const ChevronLeftIcon = icon(<path d="M9 4 5.5 7.5 9 11" />);
export const ChevronRightIcon = icon(<path d="M6 4l3.5 3.5L6 11" />);
export const ArrowUpIcon = icon(<path d="M7.5 12.25v-9.5M3.75 6.5 7.5 2.75l3.75 3.75" />);
export const ArrowDownIcon = icon(<path d="M7.5 2.75v9.5M3.75 8.5l3.75 3.75 3.75-3.75" />);
export const ArrowLeftIcon = icon(<path d="M12.25 7.5h-9.5M6.5 3.75 2.75 7.5l3.75 3.75" />);
export const ArrowRightIcon = icon(<path d="M2.75 7.5h9.5M8.5 3.75l3.75 3.75-3.75 3.75" />);
/**
 * The `g` is there to hold the key that React wants for items of an array, as `dot` sets none.
 */
export const MoreIcon = icon([3, 7.5, 12].map((x) => <g key={x}>{dot(x, 7.5, 1)}</g>));
export const SearchIcon = icon(
  <>
    <circle cx="6.5" cy="6.5" r="4" />
    <path d="m9.5 9.5 3.25 3.25" />
  </>,
);
/**
 * The sheet behind is an open path that ends at 5,10, where the front sheet begins. Nothing is
 * filled, so a whole rectangle would show through. The default size here is 12, not 16.
 */
export const CopyIcon = icon(
  <>
    <rect x="5" y="5" width="7.75" height="7.75" rx="1.5" />
    <path d="M10 5V3.75a1.5 1.5 0 0 0-1.5-1.5H3.75a1.5 1.5 0 0 0-1.5 1.5V8.5a1.5 1.5 0 0 0 1.5 1.5H5" />
  </>,
  12,
);
export const TrashIcon = icon(
  <path d="M2.5 4h10M5.5 4V2.5h4V4M3.75 4l.5 7.6a1 1 0 0 0 1 .9h4.5a1 1 0 0 0 1-.9l.5-7.6M6.25 6.5v3.5M8.75 6.5v3.5" />,
);
export const PencilIcon = icon(
  <path d="m2.5 12.5.75-3 6.7-6.7a1.1 1.1 0 0 1 1.55 0l.7.7a1.1 1.1 0 0 1 0 1.55l-6.7 6.7zM8.75 4l2.25 2.25" />,
);
/**
 * Each line is interrupted where its knob is, since the unfilled circle wouldn't cover it. The
 * upper gap runs from 7.75 to 11.25, exactly the width of the knob around 9.5.
 */
export const SettingsIcon = icon(
  <path d="M2.5 4.25h5.25m3.5 0h1.25M2.5 10.75h1.25m3.5 0h5.25M11.25 4.25a1.75 1.75 0 1 1-3.5 0 1.75 1.75 0 0 1 3.5 0ZM7.25 10.75a1.75 1.75 0 1 1-3.5 0 1.75 1.75 0 0 1 3.5 0Z" />,
);
export const FolderIcon = icon(
  <path d="M2 4.25a1.25 1.25 0 0 1 1.25-1.25h2.4l1.5 1.75h4.6A1.25 1.25 0 0 1 13 6v4.75A1.25 1.25 0 0 1 11.75 12h-8.5A1.25 1.25 0 0 1 2 10.75z" />,
);
/**
 * After `z` the pen is back at the start, 8.5,2, and `m0 0` begins the folded corner there.
 */
export const FileIcon = icon(
  <path d="M8.5 2H4.25a1 1 0 0 0-1 1v9a1 1 0 0 0 1 1h6.5a1 1 0 0 0 1-1V5.25zm0 0v3.25h3.25" />,
);
export const InfoIcon = icon(
  <>
    {ring}
    <path d="M7.5 7v3.25" />
    {dot(7.5, 4.75)}
  </>,
);
export const ErrorIcon = icon(
  <>
    {ring}
    <path d="M7.5 4.5V8" />
    {dot(7.5, 10.25)}
  </>,
);
export const WarningIcon = icon(
  <>
    <path d="M6.6 2.8a1.05 1.05 0 0 1 1.8 0l4.7 8.1a1.05 1.05 0 0 1-.9 1.6H2.8a1.05 1.05 0 0 1-.9-1.6zM7.5 5.75v2.75" />
    {dot(7.5, 10.4)}
  </>,
);
/**
 * The outline is still drawn around the filled square, which makes it 8.25 wide instead of 7.
 */
export const StopIcon = icon(<rect x="4" y="4" width="7" height="7" rx="1" fill="currentColor" />);
export const PlayIcon = icon(<path d="M4.75 3v9l7-4.5z" />);
export const PauseIcon = icon(<path d="M5.25 3.5v8M9.75 3.5v8" />);
/**
 * The first flag of the arc picks the long way round; with 0 only the short piece between the two
 * ends would appear.
 */
export const RefreshIcon = icon(<path d="M12.5 2.75V5.5H9.75M12.3 5.5a5.25 5.25 0 1 0 .45 2.25" />);
export const UndoIcon = icon(<path d="M5 2.75 2.5 5.25 5 7.75M2.5 5.25h6.25a3.5 3.5 0 0 1 0 7H5.5" />);
export const ExternalLinkIcon = icon(
  <path d="M8.75 2.5h3.75v3.75M12.5 2.5 7 8M11 8.75v2.5a1.25 1.25 0 0 1-1.25 1.25h-6A1.25 1.25 0 0 1 2.5 11.25v-6A1.25 1.25 0 0 1 3.75 4h2.5" />,
);
export const DownloadIcon = icon(<path d="M7.5 2.25v7M4.5 6.5l3 3 3-3M2.75 12.25h9.5" />);
export const ExpandIcon = icon(<path d="M9 2.5h3.5V6M12.5 2.5 8.75 6.25M6 12.5H2.5V9M2.5 12.5l3.75-3.75" />);
export const PaperclipIcon = icon(
  <path d="m12.25 7.25-4.9 4.9a3 3 0 0 1-4.25-4.25l5.1-5.1a2 2 0 0 1 2.85 2.85l-5 5a1 1 0 0 1-1.45-1.4l4.55-4.5" />,
);
export const ImageIcon = icon(
  <>
    <rect x="2.25" y="2.75" width="10.5" height="9.5" rx="1.25" />
    <circle cx="5.25" cy="5.75" r="1" />
    <path d="m12.75 9.25-3-2.75-5.25 5.5" />
  </>,
);
export const TerminalIcon = icon(<path d="m3 4 3 3-3 3M7.5 11h4.5" />);
export const ChatIcon = icon(
  <path d="M2.25 4a1.25 1.25 0 0 1 1.25-1.25h8A1.25 1.25 0 0 1 12.75 4v5a1.25 1.25 0 0 1-1.25 1.25H7L4.25 12.5v-2.25H3.5A1.25 1.25 0 0 1 2.25 9z" />,
);
export const ClockIcon = icon(
  <>
    {ring}
    <path d="M7.5 4.25V7.5L9.5 9" />
  </>,
);
/**
 * The lines end on the ring at 1.75 and 13.25, so they must be changed together with its radius.
 */
export const GlobeIcon = icon(
  <>
    {ring}
    <path d="M1.75 7.5h11.5M7.5 1.75c1.6 1.6 2.4 3.6 2.4 5.75s-.8 4.15-2.4 5.75c-1.6-1.6-2.4-3.6-2.4-5.75s.8-4.15 2.4-5.75Z" />
  </>,
);
export const LockIcon = icon(
  <>
    <rect x="3" y="6.75" width="9" height="6" rx="1.25" />
    <path d="M5 6.75V4.75a2.5 2.5 0 0 1 5 0v2" />
  </>,
);
export const EyeIcon = icon(
  <>
    <path d="M1.5 7.5C2.75 4.9 4.9 3.5 7.5 3.5s4.75 1.4 6 4c-1.25 2.6-3.4 4-6 4s-4.75-1.4-6-4Z" />
    <circle cx="7.5" cy="7.5" r="1.75" />
  </>,
);
/**
 * The half of the pupil below the slash is all that's drawn, from 6.3,6.3 to 8.7,8.7.
 */
export const EyeOffIcon = icon(
  <path d="M2.5 2.5l10 10M5.9 3.7a6.3 6.3 0 0 1 1.6-.2c2.6 0 4.75 1.4 6 4a8.3 8.3 0 0 1-1.7 2.3M4 4.6a8 8 0 0 0-2.5 2.9c1.25 2.6 3.4 4 6 4 1.1 0 2.1-.25 3-.7M6.3 6.3a1.75 1.75 0 0 0 2.4 2.4" />,
);
export const BranchIcon = icon(
  <>
    <circle cx="4.25" cy="3.75" r="1.5" />
    <circle cx="4.25" cy="11.25" r="1.5" />
    <circle cx="10.75" cy="5" r="1.5" />
    <path d="M4.25 5.25v4.5M10.75 6.5c0 2-1.5 2.5-3.5 2.75-1.5.2-2.5.5-3 1" />
  </>,
);
export const SplitViewIcon = icon(
  <>
    <rect x="2.25" y="2.75" width="10.5" height="9.5" rx="1.25" />
    <path d="M7.5 2.75v9.5" />
  </>,
);
export const SplitDownIcon = icon(
  <>
    <rect x="2.25" y="2.75" width="10.5" height="9.5" rx="1.25" />
    <path d="M2.25 7.5h10.5" />
  </>,
);
export const SparkleIcon = icon(
  <path d="M7.5 2c.5 3.4 2.1 5 5.5 5.5-3.4.5-5 2.1-5.5 5.5C7 9.6 5.4 8 2 7.5 5.4 7 7 5.4 7.5 2Z" />,
);
export const UserIcon = icon(
  <>
    <circle cx="7.5" cy="5" r="2.5" />
    <path d="M2.75 12.75c.4-2.4 2.2-3.75 4.75-3.75s4.35 1.35 4.75 3.75" />
  </>,
);
export const KeyIcon = icon(
  <>
    <circle cx="4.75" cy="10.25" r="2.5" />
    <path d="m6.5 8.5 6-6M9.75 5.25l1.75 1.75" />
  </>,
);
/**
 * A line of length 0.01 with round ends appears as a dot as wide as the stroke, which gives the
 * keys.
 */
export const KeyboardIcon = icon(
  <>
    <rect x="1.5" y="3.5" width="12" height="8" rx="1.25" />
    <path d="M4 6h.01M6.35 6h.01M8.7 6h.01M11 6h.01M5 9h5" />
  </>,
);
export const CodeIcon = icon(<path d="M5 4 1.75 7.5 5 11M10 4l3.25 3.5L10 11" />);
export const WrapIcon = icon(
  <path d="M2.5 3.5h10M2.5 7.5h8a2 2 0 0 1 0 4H7M8.75 9.75 7 11.5l1.75 1.75M2.5 11.5h2" />,
);
export const BugIcon = icon(
  <path d="M4.75 6.5a2.75 2.75 0 0 1 5.5 0V9a2.75 2.75 0 0 1-5.5 0zM4.75 7.75h5.5M5.5 4.25 4.25 2.5M9.5 4.25l1.25-1.75M4.75 6 2.25 5M10.25 6l2.5-1M4.75 7.75H2M10.25 7.75H13M4.75 9.5l-2.5 1.25M10.25 9.5l2.5 1.25" />,
);
/**
 * The arrowheads point at the middle line here, and away from it in the next icon.
 */
export const FoldIcon = icon(
  <path d="M2.5 7.5h10M7.5 1.75V5M5.75 3.5 7.5 5.25 9.25 3.5M7.5 13.25V10M5.75 11.5 7.5 9.75l1.75 1.75" />,
);
export const UnfoldIcon = icon(
  <path d="M2.5 7.5h10M7.5 5V1.75M5.75 3.5 7.5 1.75 9.25 3.5M7.5 10v3.25M5.75 11.5l1.75 1.75 1.75-1.75" />,
);
export const DiffIcon = icon(<path d="M7.5 2.5v6M4.5 5.5h6M4.5 12h6" />);
export const PlugIcon = icon(<path d="M5.25 1.75v3M9.75 1.75v3M3.5 4.75h8v2.5a4 4 0 0 1-8 0zM7.5 11.25v2" />);
export const MicrophoneIcon = icon(
  <>
    <rect x="5.5" y="1.75" width="4" height="7" rx="2" />
    <path d="M3.25 7.25a4.25 4.25 0 0 0 8.5 0M7.5 11.5v1.75" />
  </>,
);
export const VideoIcon = icon(
  <>
    <rect x="1.75" y="4" width="7.75" height="7" rx="1.25" />
    <path d="m9.5 6.75 3.75-2v5.5l-3.75-2" />
  </>,
);
/** a steering wheel */
export const WheelIcon = icon(
  <>
    {ring}
    <circle cx="7.5" cy="7.5" r="1.5" />
    <path d="M1.9 6.5 6 7.25M13.1 6.5 9 7.25M7.5 9v4.25" />
  </>,
);
/**
 * Only the top sheet is closed. The two below, each 2.75 lower, show just their front edges.
 */
export const LayersIcon = icon(
  <path d="m7.5 2 5.75 3-5.75 3-5.75-3zM1.75 7.75l5.75 3 5.75-3M1.75 10.5l5.75 3 5.75-3" />,
);
