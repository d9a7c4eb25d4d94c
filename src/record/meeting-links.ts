/** How an earlier meeting bears on this one, as the owner said. */
export type LinkRelation = "related" | "agenda" | "not_related";

export type LinkAnswer = { relation: LinkRelation; by: "owner"; at: number; v: 1 };

/** A quiet question on the card: does this meeting go on from one of these? At most one is open at a time. */
export type LinkQuestion = {
  at: number;
  choices: { id: string; title: string; date: string }[];
  done?: boolean;
};
