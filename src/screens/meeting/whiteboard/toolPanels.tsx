import { Check, type IconNode, Palette, Settings, Trash2 } from 'lucide';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { MyOnlyIconButton } from '../../../ui/small/buttons';
import { Icon } from '../../../ui/small/Icon';
import type { Artboard } from './Artboard';
import {
  bgColors,
  type DrawingTool,
  type DrawingToolType,
  drawingTools,
  keysOf,
  penColors,
  penWidths,
  type ToolSetting,
} from './choices';
import { PresenterBoard } from './PresenterBoard';
import styles from './ShareToolWidget.module.css';

/** A button of the toolbar and the panel that it opens. */
export interface ToolPanel {
  icon: IconNode;
  label: string;
  /** Whether the current tool belongs to the panel. */
  isOn?: boolean;
  width: number;
  content: ComponentChildren;
}

const SHAPES: DrawingTool[] = [
  'circle',
  'circleOpacity',
  'circleFiller',
  'triangle',
  'rectangle',
  'rectOpacity',
  'rectFiller',
  'line',
  'pointer',
  'arrow',
  'doubleArrow',
];
const PENS: DrawingTool[] = ['text', 'pencil'];

const lineIcon = (width: number): IconNode => [['path', { d: 'M4 12h16', 'stroke-width': width / 2 }]];
const colourIcon = (fill: string): IconNode => [
  ['circle', { cx: 12, cy: 12, r: 9, fill, 'stroke-width': 1 }],
];
const backgroundIcon = (fill: string): IconNode => [
  ['rect', { x: 2, y: 4, width: 20, height: 16, rx: 2, fill, 'stroke-width': 1 }],
];

interface ItemProps {
  icon: IconNode;
  label: string;
  isOn?: boolean;
  onClick: () => void;
}

export const Item = ({ icon, label, isOn, onClick }: ItemProps) => (
  <MyOnlyIconButton icon={icon} label={label} class={styles.item} aria-pressed={isOn} onClick={onClick} />
);

interface StyleProps<Name extends string> {
  title: string;
  table: Record<Name, { label: string }>;
  chosen: ToolSetting<Name>;
  icon: (name: Name) => IconNode;
}

/** The values of a setting. The panel stays open after a choice. */
const StyleRow = <Name extends string>({ title, table, chosen, icon }: StyleProps<Name>) => (
  <fieldset class={styles.row} data-few={keysOf(table).length <= 3}>
    <legend>{title}</legend>
    {keysOf(table).map((name) => (
      <Item
        key={name}
        icon={icon(name)}
        label={table[name].label}
        isOn={chosen.value === name}
        onClick={() => chosen.value === name || chosen.pick(name)}
      />
    ))}
  </fieldset>
);

function Styles({ board, presenterBoard }: { board: Artboard; presenterBoard?: PresenterBoard }) {
  const { penWidth, penColor } = board;
  return (
    <>
      {presenterBoard && (
        <StyleRow
          title="背景颜色"
          table={bgColors}
          chosen={presenterBoard.bgColor}
          icon={(name) => backgroundIcon(bgColors[name].colour)}
        />
      )}
      <StyleRow
        title="画笔粗细"
        table={penWidths}
        chosen={penWidth}
        icon={(name) => lineIcon(penWidths[name].strokeWidth)}
      />
      <StyleRow
        title="颜色"
        table={penColors}
        chosen={penColor}
        icon={(name) => colourIcon(penColors[name].colour)}
      />
    </>
  );
}

/** Returns the tool of the group that was used last. The group's button has its icon. */
function useLastTool(tools: DrawingTool[], tool: DrawingTool) {
  const last = useRef(tools[0]!);
  if (tools.includes(tool)) last.current = tool;
  return drawingTools[last.current];
}

/** Returns the panels from left to right. `close` is called when the user has chosen a tool or an action. */
export function useToolPanels(board: Artboard, close: () => void): ToolPanel[] {
  const presenterBoard = board instanceof PresenterBoard ? board : undefined;
  const tool = board.toolType.value;
  const pick = (picked: DrawingToolType) => {
    close();
    board.pick(picked);
  };
  const tools = (names: DrawingTool[]) =>
    names.map((name) => (
      <Item key={name} {...drawingTools[name]} isOn={tool === name} onClick={() => pick(name)} />
    ));
  const pens = presenterBoard ? [...PENS, 'dot' as const] : PENS;
  const panels: ToolPanel[] = [
    {
      ...useLastTool(SHAPES, tool),
      label: '图形',
      isOn: SHAPES.includes(tool),
      width: 248,
      content: tools(SHAPES),
    },
    {
      ...useLastTool(pens, tool),
      label: '画笔',
      isOn: pens.includes(tool),
      width: 52 * pens.length,
      content: tools(pens),
    },
    {
      ...drawingTools.eraser,
      label: '擦除',
      isOn: tool === 'eraser',
      width: 112,
      content: [
        ...tools(['eraser']),
        <Item key="clear" icon={Trash2} label="清空" onClick={() => pick('clear')} />,
      ],
    },
    {
      icon: Palette,
      label: '样式',
      width: 298,
      content: <Styles board={board} presenterBoard={presenterBoard} />,
    },
  ];
  if (!presenterBoard) return panels;

  const canViewersDraw = presenterBoard.viewersCanEdit.value;
  const toggleDrawing = () => {
    close();
    void presenterBoard.letViewersEdit(!canViewersDraw);
  };
  const drawingSwitch = (
    <button type="button" class={styles.drawingSwitch} aria-pressed={canViewersDraw} onClick={toggleDrawing}>
      <Icon icon={canViewersDraw ? Check : []} size={24} />
      观看者添加注释
    </button>
  );
  return [...panels, { icon: Settings, label: '设置', width: 182, content: drawingSwitch }];
}
