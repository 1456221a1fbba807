/** The port types: what an edge can carry. */
export const PORT = Object.freeze({
  MEDIA: 'media',
  PARAMS: 'params',
  MATERIAL: 'material',
  LIGHT: 'light',
  SOFT: 'soft',
  PAGES: 'pages',
  PROMPT: 'prompt',
} as const);

export type PortType = (typeof PORT)[keyof typeof PORT];

/** An output port. Edges name only the input they end in, so an output matters through its type alone. */
export interface Port {
  id: string;
  type: PortType;
}

export interface InputPort extends Port {
  required?: boolean;
  /** How many edges the port takes; one when left out, any number for `Infinity`. */
  max?: number;
}

/** The ports of a kind of node. The first input is taken when an edge names none. */
export interface NodeDef {
  title: string;
  inputs: readonly InputPort[];
  outputs: readonly Port[];
}
