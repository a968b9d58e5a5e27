# Runs the cells of a notebook, up to one of them, in a new kernel, and writes down what came of that one.
import json
import sys

import nbformat
from nbclient import NotebookClient

path, index, kernel, timeout_ms, result = sys.argv[1:]
notebook = nbformat.read(path, as_version=4)
target = notebook.cells[int(index)]

client = NotebookClient(notebook, kernel_name=kernel, timeout=int(timeout_ms) // 1000, allow_errors=True)
with client.setup_kernel():
    for at, cell in enumerate(notebook.cells[: int(index) + 1]):
        client.execute_cell(cell, at)

answer = {
    "index": int(index),
    "execution_count": target.execution_count,
    "outputs": target.outputs,
    "summary": f"{len(target.outputs)} output(s)",
}
with open(result, "w", encoding="utf-8") as file:
    json.dump(answer, file)
