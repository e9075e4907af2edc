/*
 * Loads the benchmark instances with their filter options and derives the visible list from the
 * current filters. Loading runs on mount and again on request, and reports failures through the
 * caller's callback. The selection is kept apart from the filters, so it can contain instances
 * that are hidden at the moment.
 */
import { useCallback, useEffect, useMemo, useState } from "react";
import type { SweBenchInstance } from "../../../contract";
import { getHostErrorMessage } from "../../core";

const NO_FILTERS = {
  search: "",
  repo: "",
  language: "",
  specificities: [] as string[],
  categories: [] as string[],
};
export type Filters = typeof NO_FILTERS;

export const toggled = (list: string[], value: string): string[] =>
  list.includes(value) ? list.filter((one) => one !== value) : [...list, value];

/**
 * Choosing nothing lets everything through. Otherwise one shared value is enough, and an instance
 * without values is left out: ["a", "b"] passes for the choice ["b", "c"], undefined doesn't.
 */
const hasAny = (values: string[] = [], chosen: string[]) =>
  !chosen.length || values.some((one) => chosen.includes(one));

/** The list of instances, its filters and the selection. Filtering doesn't change the selection. */
export function useInstancePicker(setError: (text: string) => void) {
  const [isLoading, setIsLoading] = useState(true);
  const [instances, setInstances] = useState<SweBenchInstance[]>([]);
  const [options, setOptions] = useState<Partial<Record<keyof Filters, string[]>>>({});
  const [filters, setFilters] = useState(NO_FILTERS);
  const [selected, setSelected] = useState<string[]>([]);

  // The caller must pass a stable setError. A new function on each render would change this
  // callback, and the effect below would load everything again.
  const load = useCallback(
    async (how: "load" | "refresh") => {
      const api = window.hostAPI.sweBench;
      setIsLoading(true);
      setError("");
      try {
        setInstances(await (how === "load" ? api.getInstances() : api.refreshInstances()));
        // Set after the instances, so if one of these requests fails, the new instances stay and
        // the options keep their earlier values.
        setOptions({
          repo: await api.getRepositories(),
          language: await api.getLanguages(),
          specificities: await api.getIssueSpecificities(),
          categories: await api.getIssueCategories(),
        });
      } catch (error) {
        setError(`Failed to ${how} instances: ${getHostErrorMessage(error)}`);
      }
      setIsLoading(false);
    },
    [setError],
  );
  useEffect(() => void load("load"), [load]);

  // Converted to lower case once instead of for each key press.
  const texts = useMemo(
    () => instances.map((one) => `${one.instance_id}\n${one.problem_statement}`.toLowerCase()),
    [instances],
  );
  const filteredInstances = useMemo(() => {
    // The texts are in lower case, so the search must be too. They have the same order as the
    // instances, which is why the index below finds the right one.
    const search = filters.search.toLowerCase();
    return instances.filter(
      (one, index) =>
        one.imageAvailable &&
        (!filters.repo || one.repo === filters.repo) &&
        (!filters.language || one.language === filters.language) &&
        hasAny(one.issue_specificities, filters.specificities) &&
        hasAny(one.issue_categories, filters.categories) &&
        texts[index].includes(search),
    );
  }, [instances, texts, filters]);

  return {
    isLoading,
    instances,
    filteredInstances,
    options,
    filters,
    selected,
    setSelected,
    filter: (fields: Partial<Filters>) => setFilters((before) => ({ ...before, ...fields })),
    refreshInstances: () => load("refresh"),
  };
}

export type InstancePicker = ReturnType<typeof useInstancePicker>;
