-- The module `logic.main`: the client runs it once when everything is loaded; from here on the scripts are in charge.
print("the scripts have taken over")
