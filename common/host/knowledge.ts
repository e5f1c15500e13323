export interface KnowledgeActions {
  vault(): unknown
  tree(): unknown
  read(payload: { relPath: string }): unknown
  write(payload: unknown): unknown
  delete(payload: { relPath: string }): unknown
  ingest(payload: unknown): unknown
  search(payload: { query: string }): unknown
}
